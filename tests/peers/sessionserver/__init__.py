"""The parts of the session service's stand-in.

program      options, ports, start and end
service      accounts, session keys, rooms, seats: what all connections share
client       one connection: its login and its stanzas
queries      the answers to a connection's queries
room         who is in a session, the passing on of lines, the replay for those who come late
movies       the lines that the service answers itself: numbers of media, play order
faults       lines held up, lost or swapped on purpose
control      the commands
web          the four requests about managed sessions
stream       bytes to stanzas and back
digest, certificate, transcript
"""
