"""The query language: select FIELDS from TYPE [where CONDITION] [order by FIELD [descending]] [offset N] [limit N]"""

import datetime
import operator
import re

from .production import Entity, ServerError

_TOKEN = re.compile(r'\s*("(?:[^"\\]|\\.)*"|>=|[(),<>]|[^\s(),<>"]+|")', re.S)


class Query:
    def __init__(self, data, text):
        self.data, self.tokens = data, _TOKEN.findall(text)
        self._expect("select")
        self.fields = {}  # a tree of names
        while True:
            branch = self.fields
            for name in self._next().split("."):
                branch = branch.setdefault(name, {})
            if not self._take(","):
                break
        self._expect("from")
        self.kind = self._next()
        self.condition = self._alternatives() if self._take("where") else lambda entity: True
        self.order = self._take("order") and self._expect("by") and self._next()
        self.descending = self._take("descending")
        self.offset = int(self._next()) if self._take("offset") else 0
        self.limit = int(self._next()) if self._take("limit") else None
        if self.tokens or self.kind not in data.by_kind:
            raise ServerError(f"ParseError: {text}")

    def run(self):
        """The entities of the page, and where the next one starts."""
        found = [entity for entity in self.data.by_kind[self.kind] if self.condition(entity)]
        if self.order:
            found.sort(key=lambda entity: self._values(entity, self.order), reverse=self.descending)
        end = len(found) if self.limit is None else self.offset + self.limit
        return found[self.offset:end], end if end < len(found) else None

    def _next(self):
        if not self.tokens:
            raise ServerError("ParseError: unexpected end")
        return self.tokens.pop(0)

    def _take(self, word):
        return bool(self.tokens and self.tokens[0] == word and self._next())

    def _expect(self, word):
        if not self._take(word):
            raise ServerError(f"ParseError: expected {word}")
        return True

    def _joined(self, word, part, combine):
        parts = [part()]
        while self._take(word):
            parts.append(part())
        return lambda entity: combine(test(entity) for test in parts)

    def _alternatives(self):
        return self._joined("or", lambda: self._joined("and", self._comparison, all), any)

    def _comparison(self):
        if self._take("("):
            inner = self._alternatives()
            self._expect(")")
            return inner
        path, relation, text = self._next(), self._next(), self._next()
        if text.startswith('"'):
            text = re.sub(r"\\(.)", r"\1", text[1:-1], flags=re.S)
        if relation not in ("is", "like", "<", ">", ">="):
            raise ServerError(f"ParseError: {relation}")
        return lambda entity: any(_compare(value, relation, text) for value in self._values(entity, path))

    def _values(self, entity, path):
        values = [entity]
        for name in path.split("."):
            found = [self.data.get(value, name) for value in values if value is not None]
            values = [one for value in found for one in (value if isinstance(value, list) else [value])]
        return values


def _compare(value, relation, text):
    if value is None:
        return False
    if relation == "like":
        return re.fullmatch(".*".join(map(re.escape, text.split("%"))), value, re.I | re.S)
    read = {bool: lambda word: word == "true", int: int, datetime.datetime: datetime.datetime.fromisoformat}
    compare = {"is": operator.eq, "<": operator.lt, ">": operator.gt, ">=": operator.ge}[relation]
    return compare(value, read.get(type(value), str)(text))


def project(data, entity, fields, switches):
    """The entity as JSON with the fields that were selected."""
    result = {"__entity_type__": entity.kind, "id": entity["id"]}
    for name, inner in fields.items():
        value = data.get(entity, name)
        if isinstance(value, datetime.datetime):
            value = {"__type__": "datetime", "value": value.isoformat() + switches["zone"]}
        elif isinstance(value, Entity):
            value = project(data, value, inner, switches)
        elif isinstance(value, list) and name != "link":
            value = [project(data, one, inner, switches) for one in value]
        result[switches["link"] if name == "link" else name] = value
    return result


def shorten(value, keep):
    """Leaves of a repeated entity only type and id, but for its "first" or its "last" mention."""
    seen = {}

    def visit(value):
        if isinstance(value, dict) and "__entity_type__" in value:
            known = seen.setdefault(value["id"], {"__entity_type__", "id"})
            if known.issuperset(value):
                for name in set(value) - {"__entity_type__", "id"}:
                    del value[name]
            known.update(value)
        inner = list(value.values()) if isinstance(value, dict) else value if isinstance(value, list) else []
        for one in reversed(inner) if keep == "last" else inner:
            visit(one)

    if keep != "all":
        visit(value)
    return value
