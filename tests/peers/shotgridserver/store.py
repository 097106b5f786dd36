"""Entities, and the conditions and orders that find them."""

import collections
import datetime

_COMMON = "id type cached_display_name created_at created_by updated_at updated_by image "
FIELDS = {kind: set((_COMMON + fields).split()) for kind, fields in {
    "Project": "name archived is_template",
    "HumanUser": "name login",
    "ApiUser": "name",
    "Group": "code",
    "Shot": "code project",
    "Sequence": "code project",
    "Playlist": "code project versions",
    "Version": "code project entity user description playlists sg_task sg_status_list sg_path_to_movie "
               "sg_uploaded_movie sg_uploaded_movie_mp4 sg_uploaded_movie_image",
    "Note": "subject content project note_links attachments addressings_to client_note",
    "Attachment": "this_file filename attachment_links",
}.items()}


class Refusal(Exception):
    def __init__(self, message, code=103):
        super().__init__(message)
        self.code = code


def ref(entity):
    return {"type": entity["type"], "id": entity["id"]}


def _as_list(value):
    return value if isinstance(value, list) else [value]


class Store:
    """An entity is a dictionary. A field that links to others holds their type and id."""

    def __init__(self):
        self.entities = collections.defaultdict(dict)
        self.last_id = collections.Counter()
        self.clock = datetime.datetime(2024, 3, 5, 14, 0, 9)

    def add(self, kind, **fields):
        self.last_id[kind] += 1
        self.clock += datetime.timedelta(minutes=7)
        now = self.clock.isoformat() + "Z"
        entity = {"type": kind, "id": self.last_id[kind], "created_at": now, "updated_at": now, **fields}
        self.entities[kind][entity["id"]] = entity
        return entity

    def get(self, link):
        entity = self.entities[link["type"]].get(link["id"])
        if entity is None:
            raise Refusal(f"{link['type']} {link['id']} does not exist")
        return entity

    def check_field(self, kind, field):
        if field not in FIELDS.get(kind, ()):
            raise Refusal(f"{kind}.{field} does not exist")

    def _linking(self, kind, field, entity):
        link = ref(entity)
        return [ref(other) for other in self.entities[kind].values() if link in other.get(field, [])]

    def value(self, entity, path):
        """A path is a field, or "field.Type.path" for a field of what that links to."""
        field, *rest = path.split(".", 2)
        if field == "cached_display_name":
            return next((entity[name] for name in ("name", "code", "subject", "filename") if entity.get(name)), None)
        if field == "playlists":
            found = self._linking("Playlist", "versions", entity)
        elif field == "attachment_links":
            found = self._linking("Note", "attachments", entity)
        else:
            found = entity.get(field)
        if not rest:
            return found
        values = [self.value(self.get(link), rest[1]) for link in _as_list(found) if link and link["type"] == rest[0]]
        if isinstance(found, list):
            return [one for value in values for one in _as_list(value)]
        return values[0] if values else None

    def _meets(self, entity, condition):
        if "conditions" in condition:
            joined = {"and": all, "or": any}[condition["logical_operator"]]
            return joined(self._meets(entity, part) for part in condition["conditions"])
        self.check_field(entity["type"], condition["path"].split(".")[0])
        found, (wanted,) = _as_list(self.value(entity, condition["path"])), condition["values"]
        if condition["relation"] == "contains":
            return any(wanted.lower() in (text or "").lower() for text in found)
        return {"is": True, "is_not": False}[condition["relation"]] == (wanted in found)

    def find(self, kind, filters=None, sorts=()):
        found = [entity for entity in self.entities[kind].values() if not filters or self._meets(entity, filters)]
        for sort in reversed(sorts):
            found.sort(key=self._order(sort["field_name"], filters), reverse=sort["direction"] == "desc")
        return found

    def _order(self, field, filters):
        if field != "playlists.PlaylistVersionConnection.sg_sort_order":
            return lambda entity: str(self.value(entity, field) or "").lower()
        link = next(part["values"][0] for part in filters["conditions"] if part.get("path") == "playlists")
        return lambda entity: self.get(link)["versions"].index(ref(entity))
