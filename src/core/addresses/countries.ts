/**
 * Builds a map from two-letter country codes to names out of one string. Rows are split at a comma
 * with a space, then cut at fixed places: "CA Canada" gives CA and Canada. So no name may contain
 * that separator, and each line but the last must end with it.
 */
const ROWS =
  'CA Canada, US United States, GB United Kingdom, IE Ireland, AU Australia, NZ New Zealand, NG Nigeria, GH Ghana, ' +
  'KE Kenya, ZA South Africa, TZ Tanzania, UG Uganda, RW Rwanda, EG Egypt, MA Morocco, IN India, PK Pakistan, ' +
  'BD Bangladesh, PH Philippines, ID Indonesia, MY Malaysia, SG Singapore, AE United Arab Emirates, SA Saudi Arabia, ' +
  'QA Qatar, DE Germany, FR France, ES Spain, IT Italy, NL Netherlands, BE Belgium, PT Portugal, CH Switzerland, ' +
  'AT Austria, SE Sweden, NO Norway, DK Denmark, FI Finland, PL Poland, CZ Czech Republic, RO Romania, GR Greece, ' +
  'TR Turkey, UA Ukraine, MX Mexico, BR Brazil, AR Argentina, CL Chile, CO Colombia, PE Peru, JM Jamaica, ' +
  'TT Trinidad & Tobago, CN China, HK Hong Kong, JP Japan, KR South Korea, VN Vietnam, TH Thailand'

/** Country codes and the names under which the pages' lists know them. */
export const COUNTRY_NAMES = new Map(ROWS.split(', ').map((row) => [row.slice(0, 2), row.slice(3)]))
