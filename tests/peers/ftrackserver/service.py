"""The web service: the API, components, the storage behind them, and the door to the event hub."""

import base64
import hashlib
import json
import os
import uuid

from trackerserver import Reply, StandIn, film, json_reply, picture, redirect, text_reply

from . import hub
from .production import SERVER_LOCATION, ServerError, invent
from .query import Query, project, shorten

API_KEY = "0b5e55ed-moth-4000-8000-0000000000a1"


class Ftrack(StandIn):
    def __init__(self):
        super().__init__()
        self.data = invent()
        self.switches = {"repeat": "first", "link": "link", "zone": "", "redirect": True, "put_headers": True,
                         "gap": 0, "hub": "answer", "films": True}
        self.signatures = {}  # of links into the storage, with what they allow
        self.uploads = {}
        self.heard = []

    # -- Commands

    def command_query(self, expression):
        return self._query(expression)["data"]

    def command_heard(self):
        return self.heard

    def command_save(self, folder):
        """Writes the uploaded pictures there, each named after its component."""
        for component_id, content in self.uploads.items():
            with open(os.path.join(folder, component_id + "-" + self.data.by_id[component_id]["name"]), "wb") as file:
                file.write(content)

    def command_replace(self, version_id, film):
        """The version's film for review makes way for another one, which is made from that name."""
        version, components = self.data.by_id[version_id], self.data.by_kind["FileComponent"]
        former = next(one for one in self.data.get(version, "components") if one["name"] == "ftrackreview-mp4")
        components.remove(former)
        del self.data.by_id[former["id"]]
        self.data.add_component(version, former["name"], film)

    # -- Requests

    def answer(self, request):
        path, query = request.path, request.query
        if path == "/echo":
            return lambda: hub.echo(request, self.heard)
        if path.startswith("/socket.io/1/websocket/") and self.signatures.pop(path.split("/")[-1], None) == "hub":
            return lambda: hub.converse(request, self.heard, self.switches, self._find_file)
        if path.startswith("/storage/"):
            return self._storage(request)
        # Headers are Latin-1, as the public clients send them; addresses are UTF-8.
        user = request.headers.get("ftrack-user") or query.get("username") or query.get("api_user")
        key = request.headers.get("ftrack-api-key") or query.get("apiKey") or query.get("api_key")
        if key != API_KEY or user not in (entity["username"] for entity in self.data.by_kind["User"]):
            return json_reply({"exception": "FTAuthenticationError", "content": "The supplied API key is not valid."}, 401)
        if path == "/api" and request.method == "POST":
            return self._api(request)
        if path == "/socket.io/1/":
            return text_reply(self._sign("hub") + ":60:60:websocket")
        if path == "/component/getPutMetadata":
            return self._put_metadata(query)
        if path in ("/component/get", "/component/thumbnail") and self._is_on_server(query.get("id")):
            wanted = (query["id"], int(query.get("size", 0)))
            if not self.switches["redirect"]:
                return self._content(*wanted)
            return redirect(f"{self.second_url}/storage/door?signature={self._sign(wanted)}")
        return text_reply("Not found", 404)

    def _sign(self, what):
        signature = uuid.uuid4().hex
        self.signatures[signature] = what
        return signature

    def _is_on_server(self, component_id):
        component = self.data.by_id.get(component_id)
        return component and component.kind == "FileComponent" and any(
            place["location_id"] == SERVER_LOCATION for place in self.data.get(component, "component_locations"))

    def _content(self, component_id, size):
        if component_id in self.uploads:
            return Reply(200, self.uploads[component_id], "image/png")
        name = self.data.by_id[component_id]["content"]
        if size:
            return Reply(200, picture(name, size, size * 9 // 16), "image/png")
        return Reply(200, film(name) if self.switches["films"] else f"640 360 48 {name}".encode(), "video/mp4")

    def _find_file(self, component_id):
        is_sequence = self.switches["hub"] == "sequence"
        path = os.path.join(self.folder, component_id + (".%04d" if is_sequence else "") + ".mp4")
        for frame in (1003, 1001, 1002) if is_sequence else (0,):
            with open(path % frame if is_sequence else path, "wb") as file:
                file.write(self._content(component_id, 0).body + b" %d" % frame * is_sequence)
        return path

    def _storage(self, request):
        """Another host, which knows signatures only. Like the real ones it refuses HEAD."""
        signature = request.query.get("signature")
        allowed = self.signatures.get(signature)
        if request.path == "/storage/door":
            return redirect(f"{self.second_url}/storage/file.mp4?signature={signature}")
        if request.method == "GET" and isinstance(allowed, tuple) and allowed[0] in self.data.by_id:
            return self._content(*allowed)
        if request.method != "PUT" or not isinstance(allowed, dict):
            return Reply(403, b"<Error>AccessDenied</Error>", "application/xml")
        digest = base64.b64encode(hashlib.md5(request.body).digest()).decode()
        if "Content-Type" not in allowed["headers"] and "content-type" in request.headers:
            return Reply(403, b"<Error>SignatureDoesNotMatch</Error>", "application/xml")
        is_as_signed = all(request.headers.get(name.lower()) == value for name, value in allowed["headers"].items())
        if not is_as_signed or digest != allowed["headers"]["Content-MD5"] or len(request.body) != allowed["size"]:
            return Reply(400, b"<Error>BadDigest</Error>", "application/xml")
        self.uploads[allowed["id"]] = request.body
        return Reply(200, b"<Stored/>", "application/xml")

    def _put_metadata(self, query):
        name, size = query["fileName"], int(query["fileSize"])
        component = self.data.add("FileComponent", name=name, size=size, version_id=None)
        headers = {"Content-Type": "image/jpeg" if name.endswith(".jpg") else "image/png",
                   "Content-MD5": query["checksum"], "Content-Disposition": f'attachment; filename="{name}"'}
        told = {}
        if self.switches["put_headers"]:
            headers["x-storage-class"] = "review"
            if self.switches["put_headers"] == "typeless":
                del headers["Content-Type"]
            told["headers"] = headers
        signature = self._sign({"id": component["id"], "headers": headers, "size": size})
        return json_reply({"componentId": component["id"], "url": f"{self.second_url}/storage/put?signature={signature}", **told})

    # -- The API

    def _api(self, request):
        try:
            results = [self._operate(operation) for operation in json.loads(request.body)]
        except (ServerError, KeyError, ValueError) as error:
            return json_reply({"exception": "ServerError", "content": repr(error)})
        return json_reply(shorten(results, self.switches["repeat"]))

    def _operate(self, operation):
        action = operation["action"]
        if action == "query":
            return self._query(operation["expression"])
        if action == "query_server_information":
            return {"version": "4.13.8", "schema_hash": "moth", "is_timezone_support_enabled": False}
        if action == "query_schemas":
            return self.data.describe()
        attributes = dict(operation["entity_data"])
        kind = attributes.pop("__entity_type__")
        if kind != operation["entity_type"] or action not in ("create", "update"):
            raise ServerError("Invalid operation")
        for name, value in attributes.items():
            if name.endswith("_id") and value not in self.data.by_id:
                raise ServerError(f"IntegrityError: {name}")
        if action == "create":
            entity = self._create(kind, attributes)
        else:
            key = operation["entity_key"]
            entity = self.data.by_id[key[0] if isinstance(key, list) else key]
            entity.update(attributes)
        return {"action": action, "data": {"__entity_type__": kind, "id": entity["id"]}}

    def _query(self, expression):
        query = Query(self.data, expression)
        entities, following = query.run()
        return {"action": "query", "data": [project(self.data, entity, query.fields, self.switches) for entity in entities],
                "metadata": {"next": {"offset": following and following + self.switches["gap"]}}}

    def _create(self, kind, attributes):
        if kind == "Note":
            if attributes.pop("parent_type") != "AssetVersion":
                raise ServerError("Invalid parent")
            return self.data.add_note(attributes.pop("parent_id"), **attributes)
        if kind == "ComponentLocation":
            if attributes["component_id"] not in self.uploads:
                raise ServerError("The component has no data")
            attributes["resource_identifier"] = attributes["component_id"]
        if kind == "NoteComponent":
            if not self._is_on_server(attributes["component_id"]):
                raise ServerError("The component is in no location")
            if any(attributes.items() <= other.items() for other in self.data.by_kind[kind]):
                raise ServerError("DuplicateEntryError")
        return self.data.add(kind, **attributes)
