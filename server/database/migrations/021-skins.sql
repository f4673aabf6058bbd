-- Who has which skin, how they got it, and why. Everybody has the classic ones: they stand nowhere.
CREATE TABLE owned_skins (
  id INTEGER PRIMARY KEY,
  user_id TEXT NOT NULL REFERENCES users ON DELETE CASCADE,
  skin TEXT NOT NULL,
  obtain_type TEXT NOT NULL, -- REGISTRATION, POINTS, UPGRADE
  reason TEXT NOT NULL,
  created_at TEXT NOT NULL,
  UNIQUE (user_id, skin)
) STRICT;

INSERT INTO owned_skins (user_id, skin, obtain_type, reason, created_at)
  SELECT users.id, value, 'REGISTRATION', '随账号赠送', strftime('%Y-%m-%dT%H:%M:%fZ')
  FROM users CROSS JOIN json_each('["omni_boy", "omni_basketball", "omni_scooter", "omni_baseball",
    "omni_dance", "omni_runner", "omni_anchor", "omni_life"]');

-- Until now everybody could wear any skin. Whoever wears one that costs points keeps it.
INSERT INTO owned_skins (user_id, skin, obtain_type, reason, created_at)
  SELECT user_id, trim(value, '"'), 'UPGRADE', '升级前已在佩戴', strftime('%Y-%m-%dT%H:%M:%fZ')
  FROM user_preferences WHERE name = 'skin_theme' AND trim(value, '"') IN (
    'forbidden_crimson', 'celadon_porcelain', 'titanium_black_gold', 'deep_ocean', 'monet_garden',
    'golden_harvest', 'moonlit_bamboo', 'vaporwave_sunset', 'cheese_bakery', 'galaxy_odyssey');
