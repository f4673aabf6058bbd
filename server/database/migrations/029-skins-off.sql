-- Those that the operators have switched off, built-in or made by people: nobody can choose them.
CREATE TABLE skins_off (skin TEXT PRIMARY KEY) STRICT, WITHOUT ROWID;
