import { countries } from "../../src/base/reference/countries.ts";

// A company's country is stored by its code. Its own settings use the code; partners and accounts use the name.

const names = new Map(Object.entries(countries));
const codes = new Map([...names].map(([code, name]) => [name, code]));

export function countryCode(country: string | undefined): string | undefined {
  return codes.get(country ?? "") ?? country;
}

export function countryName(country: string | undefined): string | undefined {
  return names.get(country ?? "") ?? country;
}
