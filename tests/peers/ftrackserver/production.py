"""The entities of the invented production, and how they are related."""

import datetime
import uuid

SERVER_LOCATION = "3a372bde-05bc-11e4-8908-20c9d081909b"

# Collections that are the reverse of an attribute: (type, collection) -> (type of its members, their attribute)
_REVERSE = {
    ("AssetVersion", "components"): ("FileComponent", "version_id"),
    ("AssetVersion", "notes"): ("Note", "parent_id"),
    ("AssetVersion", "review_session_objects"): ("ReviewSessionObject", "asset_version_id"),
    ("FileComponent", "component_locations"): ("ComponentLocation", "component_id"),
    ("FileComponent", "metadata"): ("Metadata", "parent_id"),
    ("Note", "note_components"): ("NoteComponent", "note_id"),
    ("Note", "replies"): ("Note", "in_reply_to_id"),
    ("ReviewSession", "review_session_objects"): ("ReviewSessionObject", "review_session_id"),
}
# Related entities whose attribute is not simply their name with "_id".
_FORWARD = {("Asset", "parent"): "context_id", ("Note", "author"): "user_id"}


class ServerError(Exception):
    pass


class Entity(dict):
    def __init__(self, kind, **attributes):
        super().__init__(attributes)
        self.kind = kind

    __hash__ = object.__hash__

    def __eq__(self, other):
        return self is other


def _get_time():
    return datetime.datetime.now(datetime.timezone.utc).replace(tzinfo=None, microsecond=0)


def _name_studio_path(shot, number):
    """Locations store what their own accessor understands: mostly paths below a prefix that only it knows."""
    return (f"moth/{shot}/main #1.mov", f"P:\\moth\\{shot}\\main.mov", f"/nowhere/moth/{shot}.mov")[number % 3]


class Production:
    def __init__(self):
        self.by_id = {}
        self.by_kind = {"NoteCategory": []}

    def add(self, kind, label=None, /, **attributes):
        """A label gives the entity the same id at every start."""
        attributes.setdefault("id", str(uuid.uuid5(uuid.NAMESPACE_OID, f"{kind} {label}") if label else uuid.uuid4()))
        entity = self.by_id[attributes["id"]] = Entity(kind, **attributes)
        self.by_kind.setdefault(kind, []).append(entity)
        return entity

    def get(self, entity, name):
        """An attribute, a related entity or None, or a list of entities."""
        if name in entity:
            return entity[name]
        if (entity.kind, name) in _REVERSE:
            kind, attribute = _REVERSE[entity.kind, name]
            return [other for other in self.by_kind.get(kind, []) if other.get(attribute) == entity["id"]]
        attribute = _FORWARD.get((entity.kind, name), name + "_id")
        if attribute not in entity:
            raise ServerError(f"No attribute '{name}' exists for schema '{entity.kind}'.")
        return self.by_id.get(entity[attribute])

    def describe(self):
        """The schemas of all kinds, with which the public clients start."""
        schemas = []
        for kind, entities in self.by_kind.items():
            properties = {"id": {"type": "string"}}
            for name, value in (pair for entity in entities for pair in entity.items()):
                if isinstance(value, list) and value and isinstance(value[0], Entity):
                    properties[name] = {"type": "array", "items": {"$ref": value[0].kind}}
                else:
                    properties.setdefault(name, {"type": "variable" if isinstance(value, list) else "string"})
            related = {name[:-3]: name for name in properties if name.endswith("_id")}
            related.update({name: attribute for (owner, name), attribute in _FORWARD.items() if owner == kind})
            for name, attribute in related.items():
                known = [self.by_id[entity[attribute]].kind for entity in entities if entity.get(attribute) in self.by_id]
                properties[name] = {"$ref": known[0] if known else kind}
            for (owner, name), (member, _) in _REVERSE.items():
                if owner == kind:
                    properties[name] = {"type": "array", "items": {"$ref": member}}
            schemas.append({"id": kind, "type": "object", "primary_key": ["id"], "properties": properties,
                            "immutable": ["id"], "computed": [], "required": [], "default_projections": ["id"]})
        return schemas

    def add_note(self, version_id, user_id, content, date=None, in_reply_to_id=None, **more):
        return self.add("Note", parent_id=version_id, parent_type="AssetVersion", user_id=user_id, content=content,
                        date=date or _get_time(), in_reply_to_id=in_reply_to_id, **more)

    def add_component(self, version, name, label, location=SERVER_LOCATION, path=None):
        component = self.add("FileComponent", label, name=name, size=1000, version_id=version and version["id"])
        component["content"] = label  # names its film or picture
        self.add("ComponentLocation", component_id=component["id"], location_id=location,
                 resource_identifier=path or component["id"])
        return component


def invent():
    """Three projects. "Moth" has 60 versions; "Dailies" and "Client review" hold the first few of them."""
    data = Production()
    data.add("Location", id=SERVER_LOCATION, label="Server")
    studio = data.add("Location", "studio", label="Studio")

    def thumbnail(label):
        return data.add_component(None, "thumbnail", "picture of " + label)["id"]

    ida = data.add("User", "ida", username="ida", first_name="Ida", last_name="Berg", thumbnail_id=thumbnail("Ida"))
    zoe = data.add("User", "zoe", username='zoé+vfx&"co"', first_name="Zoé", last_name="Marchand", thumbnail_id=None)
    statuses = [data.add("Status", name, name=name) for name in ("Pending Review", "Approved", "Needs Work")]
    workflow = data.add("WorkflowSchema", "versions", statuses=statuses)
    schema = data.add("ProjectSchema", "vfx", _version_workflow=workflow)
    moth, _, _ = (data.add("Project", name, name=name, status=status, thumbnail_id=thumbnail(name),
                           project_schema_id=schema["id"])
                  for name, status in (("Moth", "active"), ("Harbour Lights", "active"), ("Old Spot", "hidden")))

    versions = []
    for number in range(60):
        shot_name, asset_name = f"sh{10 * (number + 1):03}", ("comp", "anim", "light")[number % 3]
        name = f"{asset_name} v{number % 4 + 1}"
        shot = data.add("Shot", shot_name, name=shot_name, project_id=moth["id"])
        asset = data.add("Asset", shot_name, name=asset_name, context_id=shot["id"])
        version = data.add("AssetVersion", shot_name, asset_id=asset["id"], status_id=statuses[number % 3]["id"],
                           user_id=(ida, ida, zoe)[number % 3]["id"], thumbnail_id=thumbnail(shot_name), lists=[],
                           date=datetime.datetime(2024, 3, 5, 14, 7, 9) + datetime.timedelta(hours=7 * number))
        version["link"] = [{"id": moth["id"], "name": "Moth", "type": "Project"},
                           {"id": shot["id"], "name": shot_name, "type": "TypedContext"},
                           {"id": version["id"], "name": name, "type": "AssetVersion"}]
        main = data.add_component(version, "main", f"{shot_name} main", studio["id"],
                                  _name_studio_path(shot_name, number))
        movie = data.add_component(version, "ftrackreview-mp4", f"{shot_name} review")
        data.add("Metadata", parent_id=movie["id"], key="source_component_id", value=main["id"])
        versions.append(version)

    for name, is_open, items in (("Dailies", True, versions[:3]), ("Everything", True, versions),
                                 ("Last week", False, versions[3:5])):
        version_list = data.add("AssetVersionList", name, name=name, is_open=is_open, project_id=moth["id"], items=items)
        for version in items:
            version["lists"].append(version_list)
    now, days = _get_time(), datetime.timedelta(days=1)
    today = now.replace(hour=0, minute=0, second=0, microsecond=0)
    for name, start, end, items in (("Client review", now, now + 9 * days, versions[1:4]),
                                    ("Kick-off", now - 30 * days, today - days / 2, versions[:1]),
                                    ("Last day", now - 9 * days, today, [])):
        review = data.add("ReviewSession", name, name=name, project_id=moth["id"], start_date=start, end_date=end)
        for version in items:
            data.add("ReviewSessionObject", review_session_id=review["id"], asset_version_id=version["id"])

    first, day = versions[0]["id"], datetime.datetime(2024, 3, 6, 9, 30)
    note = data.add_note(first, zoe["id"], "The wings read too dark against the lamp.<br>Lift them by half a stop, and "
                         "look at the edge of the matte where the moth crosses the shade.", day)
    for number in range(5):
        data.add("NoteComponent", note_id=note["id"], component_id=thumbnail(f"frame {number}"))
    data.add_note(first, ida["id"], "On it.", day + days / 4, note["id"])
    data.add_note(first, zoe["id"], "", day + days / 2, note["id"])
    data.add_note(first, ida["id"], "New render tonight.", day + days)
    return data
