"""The invented production."""

from .store import ref

STATUSES = {"rev": "Pending Review", "apr": "Approved", "na": "N/A", "wip": "In Progress"}
HIDDEN_STATUSES = {1: ["na"]}  # by project

_TASKS = ("comp", "anim", "light")
_LONG_NOTE = ("The moth should reach the lamp two frames earlier, and its wings need to catch more of the light while "
              "it turns. Keep the flicker < 10 % and match the grain of the plate.\nThe last frames are fine.")


def add_file(store, name, content=None, **fields):
    """Without content it is a film or a picture that is made from the name."""
    return store.add("Attachment", filename=name, content=content, **fields)


def add_version(store, code, **fields):
    films = {"sg_uploaded_movie": ref(add_file(store, f"{code}.mov")),
             "sg_uploaded_movie_mp4": ref(add_file(store, f"{code}.mp4"))}
    return store.add("Version", **{"code": code, "project": {"type": "Project", "id": 1}, "image": code + ".png",
                                   **films, **fields})


def invent(store):
    ida, noor, _ = (ref(store.add("HumanUser", name=name, login=name.split()[0].lower(), image=name[:3] + ".png"))
                    for name in ("Ida Berg", "Noor Haddad", "Émile Roux"))
    script = ref(store.add("ApiUser", name="pipeline"))
    for code in ("Lighting", "Animators"):
        store.add("Group", code=code)
    moth = ref(store.add("Project", name="Moth", image="Moth.png", archived=False, is_template=False))
    for name, archived, is_template in (("Harbour", False, False), ("Last Year", True, False), ("Blank", False, True),
                                        ("Template Project", False, False)):
        store.add("Project", name=name, archived=archived, is_template=is_template)

    shots = [ref(store.add("Shot", code=f"sh{number:02}0", project=moth)) for number in range(1, 21)]
    versions = [ref(add_version(store, f"sh{number % 20 + 1:02}0_{_TASKS[number // 20]}", entity=shots[number % 20],
                                user=(ida, noor, None)[number % 3], created_by=(ida, noor, script)[number % 3],
                                description=f"Take {number + 1}", sg_status_list=("rev", "wip", "apr")[number % 3]))
                for number in range(60)]
    without_media = ref(store.add("Version", code="sh990_plate", project=moth, user=ida))
    for code, members in (("Dailies", [versions[2], without_media, versions[0], versions[1]]),
                          ("Everything", versions), ("Client review", versions[2:5]), ("Empty", [])):
        store.add("Playlist", code=code, project=moth, versions=members, updated_by=noor if members else None)

    frames = [ref(add_file(store, f"review.{frame}.png", image=f"review{frame}.png")) for frame in (3, 11, 19, 27, 35)]
    for author, content, attachments in ((noor, _LONG_NOTE, frames), (script, "Rendered on the farm.", []),
                                         (None, "", [])):
        store.add("Note", subject="Review", content=content, project=moth, note_links=[versions[0]],
                  created_by=author, attachments=attachments, client_note=False)
