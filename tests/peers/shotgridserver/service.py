"""The site's API, its two ways of taking files, and its downloads."""

import json
import mimetypes
import os
import secrets
import urllib.parse

from trackerserver import Reply, StandIn, film, json_reply, picture, redirect, text_reply

from . import production
from .store import FIELDS, Refusal, Store, ref

PASSWORDS = {"ida": "red", "noor": "green"}
TWO_FACTOR_CODES = {"noor": "314159"}
SCRIPT = ("pipeline", "moth-script-key")
DESKTOP_TOKEN = "0a1b2c3d"
_FILE_FIELDS = ("sg_uploaded_movie", "sg_uploaded_movie_mp4", "sg_uploaded_movie_image")


class ShotGrid(StandIn):
    def start(self):
        self.switches = {"version": [8, 2, 1], "s3": True, "paging": "entity_count", "wrapped": False,
                         "media": "storage", "films": True}
        self.store = Store()
        production.invent(self.store)
        self.sessions = {DESKTOP_TOKEN: {"type": "HumanUser", "id": 1}}
        self.expired = {}
        self.signatures = set()
        self.uploads = {}  # by id: what is on its way through the storage

    def answer(self, request):
        try:
            if request.path == "/api3/json":
                return json_reply(self._call(json.loads(request.body)))
            if request.path.startswith("/upload/"):
                return text_reply(self._upload(request.path[len("/upload/"):], request.form()))
            if request.path.startswith("/storage/"):
                return self._storage(request)
            if request.path.startswith("/file_serve/attachment/"):
                return self._serve_attachment(request)
            return Reply(404, b"<html>Not found</html>", "text/html")
        except (Refusal, LookupError, ValueError, TypeError, AttributeError, StopIteration) as error:
            if request.path != "/api3/json":
                return text_reply(f"2\n{error}", 200 if request.method == "POST" else 400)
            return json_reply({"exception": True, "message": str(error), "error_code": getattr(error, "code", 103)})

    # -- The API

    def _call(self, call):
        method, params = call["method_name"], call["params"]
        if method == "info":
            return self._plain_or_wrapped({"version": self.switches["version"],
                                           "s3_direct_uploads_enabled": self.switches["s3"]})
        if method == "get_session_token":
            token = secrets.token_hex(16)
            self.sessions[token] = self._authenticate(params[0])
            return self._plain_or_wrapped({"session_id": token})
        return {"results": getattr(self, "_api_" + method)(self._user(params[0]), params[1])}

    def _plain_or_wrapped(self, value):
        return {"results": value} if self.switches["wrapped"] else value

    def _authenticate(self, given):
        if "script_name" in given:
            if (given["script_name"], given["script_key"]) != SCRIPT:
                raise Refusal("Can't authenticate script", 102)
            return {"type": "ApiUser", "id": 1}
        login = given["user_login"]
        if login == "locked":
            raise Refusal("The account is locked after too many attempts", 102)
        if login == "signon":
            raise Refusal("This site takes no passwords", 108)
        if PASSWORDS.get(login) != given["user_password"]:
            raise Refusal("Can't authenticate user", 102)
        if login in TWO_FACTOR_CODES and given.get("auth_token") != TWO_FACTOR_CODES[login]:
            raise Refusal("A two-factor code is needed", 106)
        return next(ref(user) for user in self.store.find("HumanUser") if user.get("login") == login)

    def _user(self, given):
        """From a token, or from log-in data, which the public client sends with each call."""
        token = given.get("session_token")
        if token is None:
            return self._authenticate(given)
        # A site tells of the end of a session only those who ask for that.
        known = self.sessions if given.get("reject_if_expired") else {**self.expired, **self.sessions}
        if token not in known:
            raise Refusal("Can't authenticate the session token", 102)
        return known[token]

    def _api_read(self, user, query):
        found = self.store.find(query["type"], query.get("filters"), query.get("sorts", ()))
        size, page = query["paging"]["entities_per_page"], query["paging"]["current_page"]
        results = {"entities": [self._present(entity, query["return_fields"])
                                for entity in found[(page - 1) * size:page * size]]}
        counts = {"entity_count": len(found), "page_count": -(-len(found) // size)}
        if query.get("return_paging_info_without_counts"):
            results["paging_info"] = {"has_next_page": page * size < len(found)}
        elif form := self.switches["paging"]:
            results["paging_info"] = {form: counts[form]}
        return results

    def _checked_fields(self, kind, fields):
        values = {field["field_name"]: field["value"] for field in fields}
        for name, value in values.items():
            self.store.check_field(kind, name)
            for link in value if isinstance(value, list) else [value] if isinstance(value, dict) else []:
                self.store.get(link)
        if values.get("sg_status_list", "rev") not in production.STATUSES:
            raise Refusal("There is no such status")
        return values

    def _api_create(self, user, query):
        values = self._checked_fields(query["type"], query["fields"])
        if "project" not in values:
            raise Refusal("A project is required")
        created = self._present(self.store.add(query["type"], created_by=user, **values),
                                [*values, *query["return_fields"]])
        return [created] if self.switches["wrapped"] else created

    def _api_update(self, user, query):
        entity, values = self.store.get(query), self._checked_fields(query["type"], query["fields"])
        entity.update(values)
        return self._present(entity, values)

    def _api_delete(self, user, query):
        return self.store.entities[query["type"]].pop(query["id"], None) is not None

    def _api_schema_field_read(self, user, query):
        if (query["type"], query["field_name"]) != ("Version", "sg_status_list"):
            raise Refusal("Only the statuses of Versions are described here")
        properties = {"valid_values": list(production.STATUSES), "display_values": production.STATUSES}
        if "project" in query:
            properties["hidden_values"] = production.HIDDEN_STATUSES.get(query["project"]["id"], [])
        return {"sg_status_list": {"properties": {name: {"editable": True, "value": value}
                                                  for name, value in properties.items()}}}

    def _present(self, entity, paths):
        """Fields that do not exist are left out."""
        return {**ref(entity), **{path: self._present_field(entity, path) for path in paths
                                  if path.split(".")[0] in FIELDS[entity["type"]]}}

    def _present_field(self, entity, path):
        value = ref(entity) if path == "this_file" else self.store.value(entity, path)
        if value and path.split(".")[-1] == "image":
            return self._signed("thumbnails/" + value)
        if value and path in (*_FILE_FIELDS, "this_file"):
            file = self.store.get(value)
            if local := file.get("local_path"):
                return {**ref(file), "link_type": "local", "name": file["filename"], "local_path": local,
                        "local_path_linux": local, "url": "file://" + urllib.parse.quote(local)}
            url = (self._signed(f"files/{file['id']}/{file['filename']}")
                   if path != "this_file" and self.switches["media"] == "storage"
                   else f"{self.url}/file_serve/attachment/{file['id']}")
            return {**ref(file), "link_type": "upload", "name": file["filename"], "url": url,
                    "content_type": mimetypes.guess_type(file["filename"])[0]}
        if isinstance(value, (list, dict)):
            links = [{**link, "name": self.store.value(self.store.get(link), "cached_display_name")}
                     for link in (value if isinstance(value, list) else [value])]
            return links if isinstance(value, list) else links[0]
        return value.replace("<", "&lt;") if isinstance(value, str) else value

    # -- Files

    def _signed(self, path):
        signature = secrets.token_hex(6)
        self.signatures.add(signature)
        return f"{self.second_url}/storage/{urllib.parse.quote(path)}?signature={signature}"

    def _upload(self, step, form):
        user = self._user(form)
        if step == "api_get_upload_link_info":
            upload_id = secrets.token_hex(6)
            link = "\n".join(["1", self._signed("uploads/" + upload_id), "1709647629", form["upload_type"], upload_id])
            self.uploads[upload_id] = {"link": link, "name": form["filename"]}
            return link
        target = self.store.get({"type": form["entity_type"], "id": int(form["entity_id"])})
        if step == "api_link_file":
            upload = next(one for one in self.uploads.values() if one["link"] == form["upload_link_info"])
            name, content, is_thumbnail = upload["name"], upload["content"], "\nThumbnail\n" in upload["link"]
        else:
            is_thumbnail = {"publish_thumbnail": True, "upload_file": False}[step]
            name, _, content = form["thumb_image" if is_thumbnail else "file"]
        file = production.add_file(self.store, name, content, created_by=user)
        file["image"] = f"uploaded/{file['id']}"
        if is_thumbnail:
            target["image"] = file["image"]
        elif target["type"] == "Note":
            target["attachments"] = [*target.get("attachments", []), ref(file)]
        return f"1\n:{file['id']}\n" if self.switches["wrapped"] else f"1:{file['id']}\n"

    def _storage(self, request):
        if request.query.get("signature") not in self.signatures:
            return Reply(403, b"<Error><Code>AccessDenied</Code></Error>", "application/xml")
        kind, name, *rest = urllib.parse.unquote(request.path).split("/")[2:]
        if kind == "uploads" and request.method == "PUT":
            self.uploads[name]["content"] = request.body
            return Reply(200, content_type="")
        if kind == "thumbnails" and name != "uploaded":
            return Reply(200, picture(name), "image/png")
        return self._file(int(name if kind == "files" else rest[0]))

    def _serve_attachment(self, request):
        cookies = dict(part.strip().split("=", 1) for part in request.headers.get("cookie", "").split(";") if "=" in part)
        if cookies.get("_session_id") not in self.sessions:
            return Reply(403, b"<html>Please sign in</html>", "text/html")
        file = self.store.get({"type": "Attachment", "id": int(request.path.split("/")[-1])})
        return redirect(self._signed(f"files/{file['id']}/{file['filename']}"))

    def _file(self, number):
        file = self.store.get({"type": "Attachment", "id": number})
        name = file["filename"]
        kind = mimetypes.guess_type(name)[0] or ""
        if kind.startswith("image/"):
            return Reply(200, file["content"] or picture(file["image"], 640, 360), kind)
        return Reply(200, film(name) if self.switches["films"] else f"640 360 48 {name}".encode(), "video/mp4")

    # -- Commands

    def command_find(self, kind, fields, *conditions):
        wanted = [condition.split("=", 1) for condition in conditions]
        return [self._present(entity, fields.split(",")) for entity in self.store.find(kind)
                if all(str(self.store.value(entity, path)) == value for path, value in wanted)]

    def command_change(self, kind, number, fields):
        self.store.get({"type": kind, "id": int(number)}).update(json.loads(fields))

    def command_delete(self, kind, number):
        self._api_delete(None, {"type": kind, "id": int(number)})

    def command_grow(self, kind, count):
        for number in range(int(count)):
            if kind == "Version":
                production.add_version(self.store, f"crowd{number:04}", sg_status_list="rev")
            elif kind == "Attachment":
                file = production.add_file(self.store, f"more{number}.png", image="more.png")
                self.store.get({"type": "Note", "id": 2})["attachments"].append(ref(file))
            else:
                self.store.add(kind, name=f"Extra {number:04}")

    def command_expire(self, what="all"):
        self.signatures.clear()
        if what != "links":
            self.expired.update(self.sessions)
            self.sessions.clear()

    def command_renew(self, token):
        """The desktop application has logged ida in again."""
        self.sessions[token] = {"type": "HumanUser", "id": 1}

    def command_save(self, folder):
        for file in self.store.find("Attachment"):
            if file["content"]:
                with open(os.path.join(folder, os.path.basename(file["filename"])), "wb") as saved:
                    saved.write(file["content"])
