"""The stand-in of the session service does what clients rely on."""

import json
import tempfile
import unittest

from scripted_client import ScriptedClient, SessionServer


class Case(unittest.TestCase):
    """A server of its own for each class, with two accounts of one organisation."""

    options = ()

    @classmethod
    def setUpClass(cls):
        cls.server = SessionServer("--account", "Anna@Studio.com red organisation=studio",
                                   "--account", "ben blue organisation=studio", *cls.options)
        cls.addClassCleanup(cls.server.stop)

    def client(self, name="guest", password="guest", **options):
        client = ScriptedClient(self.server, **options)
        self.addCleanup(client.close)
        self.assertTrue(client.log_in(name, password))
        return client

    def in_session(self, key, nick, name="guest", password="guest"):
        client = self.client(name, password)
        client.join(key, nick)
        return client


class Sessions(Case):

    def test_late_and_returning_participants_get_the_history(self):
        anna = self.in_session("late", "anna", "anna;studio.com", "red")
        guest = self.in_session("late", "guest-1")
        anna.say('REGISTER_MOVIES_V13;1;7/"a+b.mov"/16#ab')
        room = anna.room
        announced = 'NEW_MOVIES_V13;1;7/0/"a+b.mov"/16#ab'
        for client in (anna, guest):
            self.assertEqual((room + "/anna", announced), client.wait_for_line("NEW_MOVIES"))
            self.assertEqual((room + "/anna", "PLAYLIST;1;0"), client.wait_for_line("PLAYLIST"))
        anna.say("CHANGE_MOVIE;0;12")
        guest.wait_for_line("CHANGE_MOVIE")
        guest.say('LINE_START_V26;"g:1";0;12;1.000;2.000;255;3.000;0.000;0.000;90',
                  'LINE_MOVE_V10;"g:1";5.000;6.000;1.0')
        guest.say("CURSOR;1.000000;2.000000")
        anna.wait_for_line("CURSOR")
        anna.say('REMOVE_ANNOTATION;"g:1"')
        guest.wait_for_line("REMOVE_ANNOTATION")

        def replay(client):
            return [(sender.removeprefix(room), line.partition(";")[0]) for sender, line in client.lines]

        expected = [("", "REPLAY_START_V13"), ("/anna", "NEW_MOVIES_V13"), ("/anna", "PLAYLIST"),
                    ("/anna", "CHANGE_MOVIE"), ("/guest-1", "LINE_START_V26"), ("/guest-1", "LINE_MOVE_V10"),
                    ("/anna", "REMOVE_ANNOTATION"), ("", "LAST_FRAMES"), ("", "REPLAY_STOP_V13")]
        late = self.in_session("late", "guest-2")
        self.assertEqual(expected, replay(late))
        self.assertIn((room, "LAST_FRAMES;1;0/12"), late.lines)

        # Her session waits for her. Her own lines come under her own address, like all others.
        anna.close()
        late.wait_for("presence", fits=lambda presence: presence.get("type") == "unavailable")
        for client, address in ((guest, room + "/guest-1"), (late, room + "/guest-2")):
            client.send(f'<presence type="unavailable" to="{address}"/>')
            client.wait_for("presence", fits=lambda presence: presence.get("from") == address
                            and presence.get("type") == "unavailable")
        again = self.in_session("late", "anna", "anna;studio.com", "red")
        self.assertEqual(expected, replay(again))

    def test_numbers_and_play_order(self):
        anna = self.in_session("numbers", "anna", "anna;studio.com", "red")
        cases = [
            (['REGISTER_OFFLINE_MOVIES;2;4/"a"/16#1;2/"b"/undefined', "CHANGE_MOVIE;2;0"],
             ['NEW_MOVIES_V13;2;4/4/"a"/16#1;2/2/"b"/undefined', "PLAYLIST;2;4;2", "CHANGE_MOVIE;2;0"]),
            (['REGISTER_MOVIES_V13;1;9/"c/d"/16#3'], ['NEW_MOVIES_V13;1;9/5/"c/d"/16#3', "PLAYLIST;3;4;2;5"]),
            (["SET_PLAYLIST;3;5;4;77"], ["PLAYLIST;3;5;4;2"]),
            (["REMOVE_MOVIE;4"], ["PLAYLIST;2;5;2"]),
            (["REGISTER_MOVIES_V13;2;1", "SET_PLAYLIST;1;x", "STATE;x", "CHAT;1"], ["STATE;x", "CHAT;1"]),
        ]
        for said, heard in cases:
            with self.subTest(said):
                anna.lines.clear()
                anna.say(*said)
                anna.wait_for("message")
                self.assertEqual(heard, [line for _, line in anna.lines])

    def test_presence_subject_and_end(self):
        anna = self.in_session("ending", "anna", "anna;studio.com", "red")
        anna.send(f'<message type="groupchat" to="{anna.room}"><subject>Day+1</subject></message>')
        anna.wait_for("message", fits=lambda message: message.findtext("subject") == "Day+1")
        guest = self.client()
        guest.send('<presence to="ending@conference.localhost/guest-1"/>')
        seen = [guest.wait_for("presence").get("from") for _ in range(2)]
        self.assertEqual([anna.room + "/anna", anna.room + "/guest-1"], seen)
        guest.wait_for("message", fits=lambda message: message.findtext("subject") == "Day+1")
        guest.send(f'<presence type="unavailable" to="{anna.room}/guest-1"/>')
        gone = anna.wait_for("presence", fits=lambda presence: presence.get("type") == "unavailable")
        self.assertEqual(anna.room + "/guest-1", gone.get("from"))

        destroy = (f'<iq type="set" id="5" to="{anna.room}">'
                   '<query xmlns="http://jabber.org/protocol/muc#owner"><destroy>'
                   "<reason>Closed by owner</reason></destroy></query></iq>")
        self.assertEqual("error", guest.ask(destroy).get("type"))
        anna.send(destroy)
        self.assertEqual("Closed by owner", anna.wait_for("presence").findtext("x/destroy/reason"))
        anna.say("CHAT;1")
        self.assertIsNotNone(anna.wait_for("message").find("error/item-not-found"))

    def test_long_history_and_large_messages(self):
        anna = self.in_session("long", "anna", "anna;studio.com", "red")
        for _ in range(10):
            anna.say(*[f'LINE_MOVE_V10;"a:1";{number}.000;1.000;1.0' for number in range(5000)])
        anna.say("CHAT;" + "x" * 5_000_000)
        anna.wait_for_line("CHAT")
        late = self.in_session("long", "guest-1")
        self.assertEqual(50_000 + 3, len(late.lines))


class Refusals(Case):

    KEYS = '<iq type="get" to="localhost" id="1"><query xmlns="quorvane:session_keys">{}</query></iq>'

    def request_key(self, client):
        answer = client.ask(self.KEYS.format("<request_new_session_key/>"))
        code = answer.find("error")
        if code is not None:
            self.assertIsNotNone(answer.find("query/request_new_session_key"))
            return code.get("code")
        self.assertEqual("conference.localhost", answer.findtext("query/conference_host"))
        return answer.findtext("query/available_session_key")

    def test_passwords(self):
        for name, password in (("guest", ""), ("ben", "red"), ("nobody", "red")):
            client = ScriptedClient(self.server)
            self.addCleanup(client.close)
            self.assertFalse(client.log_in(name, password))
        self.server.command("refuse proof")
        client = ScriptedClient(self.server)
        self.addCleanup(client.close)
        self.assertFalse(client.log_in())
        self.server.command("allow proof")

    def test_session_keys(self):
        self.server.command("account carl green seats=2")
        self.server.command("account dora green expired=1")
        self.assertEqual("402", self.request_key(self.client("dora", "green")))
        self.assertEqual("403", self.request_key(self.client()))
        carl = self.client("carl", "green")
        key = self.request_key(carl)
        host = self.KEYS.format(f'<host_for_session_key key="{key}"/>')
        self.assertEqual("404", carl.ask(host).find("error").get("code"))
        carl.join(key, "carl")
        self.assertEqual("conference.localhost", carl.ask(host).findtext("query/conference_host"))
        self.assertEqual("405", self.request_key(carl))
        self.server.command("account carl green seats=2 several=1")
        self.in_session(key, "guest-1")
        self.assertEqual("403", self.request_key(self.client("carl", "green")))

        guest = self.client()
        for room, text in ((key, "The chatroom is full"), ("nothing", "The chatroom does not exist")):
            guest.send(f'<presence to="{room}@conference.localhost/guest-2"/>')
            refusal = guest.wait_for("presence").find("error")
            self.assertEqual({"code": "403", "type": "auth"}, refusal.attrib)
            self.assertEqual(text, refusal.findtext("text"))

    def test_room_list(self):
        ben = self.client("ben", "blue")
        card = ben.ask('<iq type="get" id="2" to="ben@localhost"><vCard xmlns="vcard-temp"/></iq>')
        self.assertEqual(["studio", "0"], [element.text for element in card.find("vCard/ORG")])
        node = "home/localhost/studio/muc_rooms"
        pubsub = 'to="pubsub.localhost"><pubsub xmlns="http://jabber.org/protocol/pubsub">'
        subscribe = f'<subscribe node="{node}" jid="ben@localhost/1"/>'
        ben.ask(f'<iq type="set" id="3" {pubsub}{subscribe}</pubsub></iq>')
        anna = self.in_session("listed", "anna", "anna;studio.com", "red")
        self.assertEqual(anna.room, ben.wait_for("message").find("event/items/item").get("id"))
        items = ben.ask(f'<iq type="get" id="4" {pubsub}<items><node>{node}</node></items></pubsub></iq>')
        self.assertEqual([anna.room], [item.get("id") for item in items.find("pubsub/items")])
        about = ben.ask(f'<iq type="get" id="5" to="{anna.room}">'
                        '<query xmlns="http://jabber.org/protocol/disco#info"/></iq>')
        self.assertEqual("1", about.find("query/identity").get("number_of_participants"))
        anna.send(f'<presence type="unavailable" to="{anna.room}/anna"/>')
        self.assertEqual(anna.room, ben.wait_for("message").find("x/items/retract").get("id"))

    def test_managed_sessions(self):
        self.server.command("account erik green managed=1")
        managed = json.loads(self.server.post("/api/ismanaged/", session_key="abc"))
        self.assertEqual({"response_code": "ok", "response": "false"}, managed)
        refused = json.loads(self.server.post("/api/createmanagedsession/", username="ben", password="blue"))
        self.assertEqual("error", refused["response_code"])
        erik = {"username": "erik", "password": "green"}
        made = json.loads(self.server.post("/api/createmanagedsession/", quorvane_session_key="abc", **erik))
        self.assertEqual(made, json.loads(self.server.post("/api/getkeys/", **erik)))
        key = made["managed_session_key"]
        self.assertIn('"true"', self.server.post("/api/ismanaged/", session_key=key))
        for password, member, value in (("blue", "quorvane_session_key", "abc"),
                                        ("red", "response", "Invalid username or password")):
            form = {"username": "ben", "password": password, "managed_session_key": key}
            self.assertEqual(value, json.loads(self.server.post("/api/joinsession/", **form))[member])


class Connections(Case):

    options = ("--compression", "--mask", "90")

    def test_all_kinds(self):
        for options in ({"secure": True}, {"compress": True, "mask": 90}, {"secure": True, "compress": True}):
            with self.subTest(options):
                client = self.client("ben", "blue", **options)
                client.join("kinds", "ben")
                client.say('CHAT;"a > b & ü"')
                self.assertEqual('CHAT;"a > b & ü"', client.wait_for_line("CHAT")[1])

    def test_broken_streams_end(self):
        for text in ("<a></b>", "<a>&#0;</a>", "</stream:stream>"):
            client = self.client()
            client.send(text)
            with self.assertRaises(EOFError):
                client.wait_for("nothing")


class Faults(Case):

    def test_lines_held_up_swapped_and_lost(self):
        command = self.server.command
        anna = self.in_session("faults", "anna", "anna;studio.com", "red")
        ben = self.in_session("faults", "ben", "ben", "blue")

        def heard_by_both():
            heard = []
            for client in (anna, ben):
                heard.append([])
                while "CHAT;end" not in heard[-1]:
                    heard[-1].append(client.wait_for_line("")[1])
            self.assertEqual(*heard)
            return heard[0][:-1]

        anna.lines.clear()
        ben.lines.clear()
        command("hold NEW_MOVIES_V13")
        anna.say('REGISTER_MOVIES_V13;1;7/"a"/undefined', "STATE;0;1")
        ben.wait_for_line("STATE")
        anna.wait_for_line("STATE")
        command("release NEW_MOVIES_V13")
        anna.say("CHAT;end")
        self.assertEqual(['NEW_MOVIES_V13;1;7/0/"a"/undefined', "PLAYLIST;1;0"], heard_by_both())

        command("swap TEXT_V26 ARROW_V26")
        command("drop CURSOR 1")
        anna.say("TEXT_V26;1", "CURSOR;1;1", "CURSOR;2;2", "ARROW_V26;1", "CHAT;end")
        self.assertEqual(["CURSOR;2;2", "ARROW_V26;1", "TEXT_V26;1"], heard_by_both())

        command("delay 0-0.02")
        for number in range(20):
            anna.say(f"STATE;0;{number}")
            ben.say(f"LOOP_MODE;{number}")
        anna.say("CHAT;end")
        heard = heard_by_both()
        states = [line for line in heard if line.startswith("STATE")]
        self.assertEqual([f"STATE;0;{number}" for number in range(20)], states)
        command("delay 0")

    def test_connections_disturbed(self):
        command = self.server.command
        command("packets 1")
        anna = self.in_session("slow", "anna", "anna;studio.com", "red")
        command("packets 0")
        ben = self.in_session("slow", "ben", "ben", "blue")
        command("pause ben")
        anna.say("CHAT;1")
        anna.wait_for_line("CHAT")
        ben.socket.settimeout(0.2)
        with self.assertRaises(TimeoutError):
            ben.wait_for_line("CHAT")
        ben.socket.settimeout(60)
        command("resume ben")
        ben.wait_for_line("CHAT")
        command("kill ben")
        with self.assertRaises((EOFError, ConnectionError)):
            ben.wait_for("nothing")
        gone = anna.wait_for("presence", fits=lambda presence: presence.get("type") == "unavailable")
        self.assertEqual(anna.room + "/ben", gone.get("from"))


class Start(unittest.TestCase):

    def test_transcript_and_end(self):
        with tempfile.NamedTemporaryFile("r") as file:
            server = SessionServer("--account", "ben blue", "--transcript", file.name)
            client = ScriptedClient(server)
            client.log_in("ben", "blue")
            client.join("written", "ben-1")
            client.say("CHAT;1", 'REGISTER_MOVIES_V13;1;7/"a"/undefined')
            client.wait_for_line("PLAYLIST")
            client.close()
            server.stop()
            self.assertEqual(0, server.process.returncode)
            seen = [line.rstrip("\n").split("\t")[1:] for line in file]
        self.assertEqual([["login", "0", "-", "ben", ""], ["join", "0", "written", "ben-1", ""],
                          ["line", "1", "written", "ben-1", "CHAT;1"],
                          ["line", "1", "written", "ben-1", 'REGISTER_MOVIES_V13;1;7/"a"/undefined'],
                          ["answer", "0", "written", "ben-1", 'NEW_MOVIES_V13;1;7/0/"a"/undefined'],
                          ["answer", "0", "written", "ben-1", "PLAYLIST;1;0"]], seen[:6])


if __name__ == "__main__":
    unittest.main()
