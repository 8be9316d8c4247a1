/**
 * Turns a small table of Canadian cities into the list STREETS when the module loads. streetsOf
 * splits one line and works out postcode and position from the street's place in that line, so the
 * same table gives the same streets on every start. Adding or moving a street therefore changes
 * the values of others in its city.
 */
export interface Street {
  name: string
  city: string
  province: string
  code: string
  postcode: string
  /** Where its house numbers begin. */
  lat: number
  lng: number
}

/** City, province, its code, start of the postcode, latitude and longitude of the centre, streets. */
const CITIES = `
Calgary | Alberta | AB | T2 | 51.0447 | -114.0719 | Alder Row SW, Bow Trail SW, Bridgeland Avenue NE, Centre Street N, Crescent Road NW, Edmonton Trail NE, Elbow Drive SW, Glenmore Trail SE, Kensington Road NW, Larch Lane SE, Macleod Trail SE, Memorial Drive NE, Ogden Road SE, Parkdale Boulevard NW, Shaganappi Trail NW, Tamarack Way NW, 17 Avenue SW, 9 Avenue SE
Airdrie | Alberta | AB | T4 | 51.2917 | -114.0144 | Big Springs Drive SE, Main Street N, Summerwood Lane SE, Yankee Valley Boulevard SW
Edmonton | Alberta | AB | T5 | 53.5461 | -113.4938 | Jasper Avenue NW, Saskatchewan Drive NW, Stony Plain Road NW, Whyte Avenue NW, 124 Street NW, 109 Street NW
Red Deer | Alberta | AB | T4 | 52.2681 | -113.8112 | Gaetz Avenue, Ross Street, Taylor Drive, Waskasoo Crescent
Lethbridge | Alberta | AB | T1 | 49.6956 | -112.8451 | Mayor Magrath Drive S, Scenic Drive S, University Drive W, 13 Street N
Vancouver | British Columbia | BC | V5 | 49.2827 | -123.1207 | Commercial Drive, Fraser Street, Main Street, Kingsway, West Broadway, Victoria Drive
Victoria | British Columbia | BC | V8 | 48.4284 | -123.3656 | Cook Street, Douglas Street, Fairfield Road, Oak Bay Avenue
Kelowna | British Columbia | BC | V1 | 49.888 | -119.496 | Bernard Avenue, Gordon Drive, Lakeshore Road, Pandosy Street
Saskatoon | Saskatchewan | SK | S7 | 52.1332 | -106.67 | Broadway Avenue, College Drive, Idylwyld Drive N, Spadina Crescent E
Regina | Saskatchewan | SK | S4 | 50.4452 | -104.6189 | Albert Street, Dewdney Avenue, Hill Avenue, Victoria Avenue
Winnipeg | Manitoba | MB | R3 | 49.8951 | -97.1384 | Corydon Avenue, Osborne Street, Pembina Highway, Portage Avenue, Wellington Crescent
Toronto | Ontario | ON | M4 | 43.6532 | -79.3832 | Bathurst Street, Bloor Street W, Danforth Avenue, Dundas Street W, Queen Street E, Yonge Street
Mississauga | Ontario | ON | L5 | 43.589 | -79.6441 | Burnhamthorpe Road W, Dundas Street E, Hurontario Street, Lakeshore Road E
Hamilton | Ontario | ON | L8 | 43.2557 | -79.8711 | Barton Street E, James Street N, King Street W, Locke Street S
Ottawa | Ontario | ON | K1 | 45.4215 | -75.6972 | Bank Street, Carling Avenue, Rideau Street, Somerset Street W, Wellington Street
Montréal | Québec | QC | H2 | 45.5019 | -73.5674 | Avenue du Parc, Boulevard Saint-Laurent, Rue Ontario E, Rue Saint-Denis, Rue Sherbrooke O
Québec | Québec | QC | G1 | 46.8139 | -71.208 | Chemin Sainte-Foy, Grande Allée E, Rue Saint-Jean, Rue Saint-Vallier O
Moncton | New Brunswick | NB | E1 | 46.0878 | -64.7782 | Main Street, Mountain Road, St. George Street
Halifax | Nova Scotia | NS | B3 | 44.6488 | -63.5752 | Barrington Street, Gottingen Street, Quinpool Road, Robie Street
Charlottetown | Prince Edward Island | PE | C1 | 46.2382 | -63.1311 | Queen Street, University Avenue, Water Street
St. John's | Newfoundland and Labrador | NL | A1 | 47.5615 | -52.7126 | Duckworth Street, Elizabeth Avenue, Water Street
Whitehorse | Yukon | YT | Y1 | 60.7212 | -135.0568 | Main Street, Second Avenue
Yellowknife | Northwest Territories | NT | X1 | 62.454 | -114.3718 | Franklin Avenue, Old Airport Road
`

/**
 * Canadian postcodes don't use D, F, I, O, Q and U. Steps of 7 through these 20 letters meet each
 * one before any repeats, so the streets of a city with up to 20 of them differ in the third
 * character.
 */
const LETTERS = 'ABCEGHJKLMNPRSTVWXYZ'

/**
 * The trim is needed: an empty first or last line would have no streets to split.
 */
export const STREETS: Street[] = CITIES.trim().split('\n').flatMap(streetsOf)

function streetsOf(line: string): Street[] {
  // Each line needs all seven fields in this order, with a space on both sides of the bar. The
  // cast checks nothing.
  const [city, province, code, area, lat, lng, streets] = line.split(' | ') as string[] & { length: 7 }
  // Streets lie 0.009 degrees of latitude apart, about a kilometre, around the city's centre, and
  // share its longitude. Of Red Deer's four, the first lies at 52.2681 - 2 * 0.009 = 52.2501 and
  // the third on the centre itself.
  return streets.split(', ').map((name, at, all) => {
    // Calgary's first street gets letters 3 and 11, E and P, and so T2E 1P1; its second gets
    // letters 10 and 18, N and Y, and so T2N 2Y4.
    const letter = (shift: number) => LETTERS[(at * 7 + shift) % LETTERS.length]
    return {
      name,
      city,
      province,
      code,
      postcode: `${area}${letter(3)} ${(at % 9) + 1}${letter(11)}${((at * 3) % 9) + 1}`,
      lat: Number(lat) + (at - all.length / 2) * 0.009,
      lng: Number(lng),
    }
  })
}
