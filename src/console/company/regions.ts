/** The provinces, states and counties that are suggested, by country. */
export const REGIONS: Record<string, string[]> = {
  Canada: names(`
    Alberta, British Columbia, Manitoba, New Brunswick, Newfoundland and Labrador, Northwest Territories, Nova
    Scotia, Nunavut, Ontario, Prince Edward Island, Quebec, Saskatchewan, Yukon
  `),
  'United States': names(`
    Alabama, Alaska, Arizona, Arkansas, California, Colorado, Connecticut, Delaware, Florida, Georgia, Hawaii,
    Idaho, Illinois, Indiana, Iowa, Kansas, Kentucky, Louisiana, Maine, Maryland, Massachusetts, Michigan,
    Minnesota, Mississippi, Missouri, Montana, Nebraska, Nevada, New Hampshire, New Jersey, New Mexico, New York,
    North Carolina, North Dakota, Ohio, Oklahoma, Oregon, Pennsylvania, Rhode Island, South Carolina, South Dakota,
    Tennessee, Texas, Utah, Vermont, Virginia, Washington, West Virginia, Wisconsin, Wyoming
  `),
  'United Kingdom': names('England, Scotland, Wales, Northern Ireland'),
  Australia: names(`
    Australian Capital Territory, New South Wales, Northern Territory, Queensland, South Australia, Tasmania,
    Victoria, Western Australia
  `),
  Nigeria: names(`
    Abia, Adamawa, Akwa Ibom, Anambra, Bauchi, Bayelsa, Benue, Borno, Cross River, Delta, Ebonyi, Edo, Ekiti, Enugu,
    Federal Capital Territory, Gombe, Imo, Jigawa, Kaduna, Kano, Katsina, Kebbi, Kogi, Kwara, Lagos, Nasarawa,
    Niger, Ogun, Ondo, Osun, Oyo, Plateau, Rivers, Sokoto, Taraba, Yobe, Zamfara
  `),
  Ireland: names(`
    Carlow, Cavan, Clare, Cork, Donegal, Dublin, Galway, Kerry, Kildare, Kilkenny, Laois, Leitrim, Limerick,
    Longford, Louth, Mayo, Meath, Monaghan, Offaly, Roscommon, Sligo, Tipperary, Waterford, Westmeath, Wexford,
    Wicklow
  `),
  'New Zealand': names(`
    Auckland, Bay of Plenty, Canterbury, Gisborne, Hawke's Bay, Manawatu-Whanganui, Marlborough, Nelson, Northland,
    Otago, Southland, Taranaki, Tasman, Waikato, Wellington, West Coast
  `),
  India: names(`
    Andhra Pradesh, Arunachal Pradesh, Assam, Bihar, Chhattisgarh, Goa, Gujarat, Haryana, Himachal Pradesh,
    Jharkhand, Karnataka, Kerala, Madhya Pradesh, Maharashtra, Manipur, Meghalaya, Mizoram, Nagaland, Odisha,
    Punjab, Rajasthan, Sikkim, Tamil Nadu, Telangana, Tripura, Uttar Pradesh, Uttarakhand, West Bengal, Delhi
  `),
  Germany: names(`
    Baden-Württemberg, Bayern, Berlin, Brandenburg, Bremen, Hamburg, Hessen, Mecklenburg-Vorpommern, Niedersachsen,
    Nordrhein-Westfalen, Rheinland-Pfalz, Saarland, Sachsen, Sachsen-Anhalt, Schleswig-Holstein, Thüringen
  `),
  France: names(`
    Auvergne-Rhône-Alpes, Bourgogne-Franche-Comté, Bretagne, Centre-Val de Loire, Corse, Grand Est, Hauts-de-France,
    Île-de-France, Normandie, Nouvelle-Aquitaine, Occitanie, Pays de la Loire, Provence-Alpes-Côte d'Azur
  `),
  'South Africa': names(`
    Eastern Cape, Free State, Gauteng, KwaZulu-Natal, Limpopo, Mpumalanga, North West, Northern Cape, Western Cape
  `),
  Ghana: names(`
    Ahafo, Ashanti, Bono, Bono East, Central, Eastern, Greater Accra, North East, Northern, Oti, Savannah, Upper
    East, Upper West, Volta, Western, Western North
  `),
  Kenya: names('Mombasa, Nairobi, Kiambu, Nakuru, Kisumu, Uasin Gishu, Machakos, Kajiado, Meru, Kilifi'),
  'United Arab Emirates': names('Abu Dhabi, Ajman, Dubai, Fujairah, Ras Al Khaimah, Sharjah, Umm Al Quwain'),
  Philippines: names(`
    National Capital Region, Calabarzon, Central Luzon, Central Visayas, Western Visayas, Davao Region, Northern
    Mindanao, Ilocos Region, Bicol Region, Cagayan Valley
  `),
}

/**
 * Finds the suggestions for a country by its exact key, after cutting blanks at both ends: '
 * Canada ' gives the thirteen Canadian names, while 'canada' gives none, as case counts. The array
 * returned is the one held in REGIONS, not a copy, so a caller must not sort or change it.
 */
export function regionsOf(country: string): string[] {
  const name = country.trim()
  // The form asks again on each keystroke, so half a word such as 'Can' arrives here and has to
  // give an empty list. Looking only at own keys matters for words like 'constructor': a plain
  // index would find what every object inherits, a function, and the caller's map over it would
  // throw.
  return Object.hasOwn(REGIONS, name) ? REGIONS[name]! : []
}

/**
 * Being a function declaration, it is hoisted, so REGIONS can call it above while the module
 * loads; an arrow function in a const at this place would throw there. Commas separate the names,
 * so no name can contain one, and a comma at the end would add an empty suggestion.
 */
function names(list: string): string[] {
  // Splitting comes first, so that trim takes the line breaks and indentation around each name. A
  // name wrapped over two lines, as Nova Scotia is, still has a break and blanks inside; the
  // replacement turns that run into one blank.
  return list.split(',').map((name) => name.trim().replace(/\s+/g, ' '))
}
