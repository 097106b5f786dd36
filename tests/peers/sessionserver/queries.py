"""The answers to a connection's queries (iq stanzas)."""

from .stream import escape, quote

_ERRORS = "urn:ietf:params:xml:ns:xmpp-stanzas"
_EVENT = "http://jabber.org/protocol/pubsub#event"
_INFO = "http://jabber.org/protocol/disco#info"
_ITEMS = "http://jabber.org/protocol/disco#items"
_KEYS = "quorvane:session_keys"

_CONDITIONS = {402: "payment-required", 403: "forbidden", 404: "item-not-found", 405: "not-allowed",
               501: "feature-not-implemented"}


class QueryError(Exception):
    """The code that a query is refused with, and the content that goes back along with it."""

    def __init__(self, code, content=""):
        super().__init__(code)
        self.code = code
        self.content = content


def answer_query(service, client, stanza):
    asked = stanza[0] if len(stanza) else None
    handler = _HANDLERS.get(asked.tag) if asked is not None else None
    try:
        if not handler:
            raise QueryError(501)
        kind, content = "result", handler(service, client, stanza, asked)
    except QueryError as error:
        condition = _CONDITIONS.get(error.code, "undefined-condition")
        kind, content = "error", (f'{error.content}<error code="{error.code}" type="cancel">'
                                  f'<{condition} xmlns="{_ERRORS}"/></error>')
        service.transcript.write("refused", sender=client.name(), text=f"query {error.code}")
    sender = f" from={quote(stanza.get('to'))}" if stanza.get("to") else ""
    client.send(f'<iq type="{kind}" id={quote(stanza.get("id", ""))}{sender}>{content}</iq>')


def room_event(service, room, gone):
    """What tells the followers of an organisation's rooms that one of them has changed, or gone."""
    tag, entry = ("x", "retract") if gone else ("event", "item")
    return (f'<message from={quote("pubsub." + service.domain)}><{tag} xmlns="{_EVENT}">'
            f"<items node={quote(service.node_of(room.owner))}><{entry} id={quote(room.address)}/></items>"
            f"</{tag}></message>")


def _bind(service, client, stanza, asked):
    if "bind" in service.refusals:
        raise QueryError(int(service.refusals["bind"] or 405))
    resource = asked.findtext("resource") or "1"
    client.jid = f"{client.account.name}@{service.domain}/{resource}"
    return f'<bind xmlns="urn:ietf:params:xml:ns:xmpp-bind"><jid>{escape(client.jid)}</jid></bind>'


def _acknowledge(service, client, stanza, asked):
    return ""


def _vcard(service, client, stanza, asked):
    account = client.account
    organisation = f"<ORGNAME>{escape(account.organisation)}</ORGNAME><ORGUNIT>{account.seats}</ORGUNIT>"
    several = "true" if account.several else "false"
    return f'<vCard xmlns="vcard-temp"><ORG>{organisation}</ORG><N><MIDDLE>{several}</MIDDLE></N></vCard>'


def _pubsub(service, client, stanza, asked):
    """Subscribing, and asking for the rooms that there are. The items come in the form of an event."""
    node = quote(service.node_of(client.account))
    subscribe = asked.find("subscribe")
    if subscribe is not None:
        if subscribe.get("node") != service.node_of(client.account):
            raise QueryError(404)
        client.follows_rooms = True
        return (f'<pubsub xmlns="http://jabber.org/protocol/pubsub"><subscription node={node}'
                f' jid={quote(client.jid)} subscription="subscribed"/></pubsub>')
    items = "".join(f"<item id={quote(room.address)}/>" for room in service.rooms_of(client.account))
    return f'<pubsub xmlns="{_EVENT}"><items node={node}>{items}</items></pubsub>'


def _query(service, client, stanza, asked):
    """The client writes the namespace of one of its queries as an element in place of an attribute."""
    handler = _QUERIES.get(asked.get("xmlns") or asked.findtext("xmlns"))
    if not handler:
        raise QueryError(501)
    return handler(service, client, stanza, asked)


def _disco_info(service, client, stanza, asked):
    address = stanza.get("to", "").lower()
    if address == service.conference:
        about = 'name="Sessions"'
    elif address in service.rooms:
        room = service.rooms[address]
        about = (f"name={quote(room.key)} topic={quote(room.subject)}"
                 f' number_of_participants="{len(room.occupants)}"')
    else:
        raise QueryError(404)
    return f'<query xmlns="{_INFO}"><identity category="conference" type="text" {about}/></query>'


def _disco_items(service, client, stanza, asked):
    items = "".join(f"<item jid={quote(room.address)}/>" for room in service.rooms_of(client.account))
    return f'<query xmlns="{_ITEMS}">{items}</query>'


def _session_keys(service, client, stanza, asked):
    asked_host = asked.find("host_for_session_key")
    if asked_host is not None:
        key = asked_host.get("key", "")
        if "host" in service.refusals or f"{key.lower()}@{service.conference}" not in service.rooms:
            raise QueryError(404, f'<query xmlns="{_KEYS}"><host_for_session_key key={quote(key)}/></query>')
        found = f"<session_key>{escape(key)}</session_key>"
    else:
        refusal = service.key_refusal(client.account)
        if refusal:
            raise QueryError(refusal, f'<query xmlns="{_KEYS}"><request_new_session_key/></query>')
        key = service.new_key()
        service.transcript.write("key", key, client.name())
        found = f"<available_session_key>{key}</available_session_key>"
    return f'<query xmlns="{_KEYS}">{found}<conference_host>{service.conference}</conference_host></query>'


def _room_administration(service, client, stanza, asked):
    room = service.rooms.get(stanza.get("to", "").lower())
    destroy = asked.find("destroy")
    if not room:
        raise QueryError(404)
    if destroy is None:
        raise QueryError(501)
    if client.account is not room.owner:
        raise QueryError(403)
    service.close_room(room, destroy.findtext("reason") or "")
    return ""


_HANDLERS = {"bind": _bind, "session": _acknowledge, "ping": _acknowledge, "vCard": _vcard, "pubsub": _pubsub,
             "query": _query}
_QUERIES = {_INFO: _disco_info, _ITEMS: _disco_items, _KEYS: _session_keys,
            "http://jabber.org/protocol/muc#owner": _room_administration}
