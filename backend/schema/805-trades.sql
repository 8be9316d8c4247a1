-- The trades and kinds of work that every business can choose from. An industry that has none starts with these, as its
-- businesses couldn't finish their setup; from then on they are the administrators' to keep, so a release changes nothing
-- about them.
with trades as (
  insert into marketplace_trades (key, label_en, label_fr, pack, sort)
  select key, label_en, label_fr, pack, sort
  from (values
    ('plumbing', 'Plumbing', 'Plomberie', 'trade', 1),
    ('hvac', 'Heating and cooling', 'Chauffage et climatisation', 'trade', 2),
    ('electrical', 'Electrical', 'Électricité', 'trade', 3),
    ('roofing', 'Roofing', 'Toiture', 'trade', 4),
    ('painting', 'Painting', 'Peinture', 'trade', 5),
    ('renovation', 'Renovation', 'Rénovation', 'gc', 6),
    ('cleaning', 'Cleaning', 'Nettoyage', 'cleaning', 7),
    ('landscaping', 'Landscaping', 'Aménagement paysager', 'landscaping', 8),
    ('security', 'Security', 'Sécurité', 'security', 9),
    ('homecare', 'Home care', 'Soins à domicile', 'homecare', 10)
  ) as first (key, label_en, label_fr, pack, sort)
  where not exists (select from marketplace_trades known where known.pack = first.pack)
  on conflict do nothing
  returning key
), services (trade, key, label_en, label_fr, sort) as (
  values
    ('plumbing', 'leak', 'Leak repair', 'Réparation de fuite', 1),
    ('plumbing', 'drain', 'Drain cleaning', 'Débouchage de drain', 2),
    ('plumbing', 'fixture', 'Fixture installation', 'Installation d’appareils', 3),
    ('plumbing', 'water_heater', 'Water heater', 'Chauffe-eau', 4),
    ('plumbing', 'gas_line', 'Gas line', 'Conduite de gaz', 5),
    ('plumbing', 'repipe', 'Repiping', 'Remplacement de tuyauterie', 6),
    ('hvac', 'furnace', 'Furnace repair or replacement', 'Fournaise', 1),
    ('hvac', 'boiler', 'Boiler', 'Chaudière', 2),
    ('hvac', 'cooling', 'Air conditioning', 'Climatisation', 3),
    ('electrical', 'panel', 'Panel upgrade', 'Panneau électrique', 1),
    ('electrical', 'wiring', 'Wiring', 'Câblage', 2),
    ('electrical', 'lighting', 'Lighting', 'Éclairage', 3),
    ('electrical', 'charger', 'Electric car charger', 'Borne de recharge', 4),
    ('roofing', 'roof', 'New roof', 'Toiture neuve', 1),
    ('roofing', 'gutters', 'Eavestroughs', 'Gouttières', 2),
    ('painting', 'interior', 'Interior painting', 'Peinture intérieure', 1),
    ('painting', 'exterior', 'Exterior painting', 'Peinture extérieure', 2),
    ('renovation', 'kitchen', 'Kitchen renovation', 'Rénovation de cuisine', 1),
    ('renovation', 'bathroom', 'Bathroom renovation', 'Rénovation de salle de bain', 2),
    ('renovation', 'basement', 'Basement finishing', 'Finition de sous-sol', 3),
    ('cleaning', 'regular', 'Regular clean', 'Ménage régulier', 1),
    ('cleaning', 'deep', 'Deep clean', 'Grand ménage', 2),
    ('cleaning', 'windows', 'Window cleaning', 'Lavage de vitres', 3),
    ('landscaping', 'mowing', 'Lawn mowing', 'Tonte de pelouse', 1),
    ('landscaping', 'snow', 'Snow removal', 'Déneigement', 2),
    ('landscaping', 'garden', 'Garden maintenance', 'Entretien de jardin', 3),
    ('security', 'guard', 'Guard on site', 'Gardien sur place', 1),
    ('security', 'patrol', 'Patrol', 'Patrouille', 2),
    ('security', 'alarm', 'Alarm response', 'Intervention sur alarme', 3),
    ('homecare', 'companion', 'Companionship', 'Compagnie', 1),
    ('homecare', 'personal', 'Personal care', 'Soins personnels', 2),
    ('homecare', 'household', 'Help in the household', 'Aide ménagère', 3)
  union all
  select key, 'other', 'Something else', 'Autre chose', 99 from trades
)
insert into trade_services (trade_key, key, label_en, label_fr, sort)
select trade, s.key, label_en, label_fr, sort from services s join trades on trades.key = trade;
