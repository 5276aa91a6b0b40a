import { splitCoordinates, withoutAccuracy } from "../numbers/coordinates";
import { regex } from "./strings";

/** A kind of text that a field can be limited to. */
export interface ValidationType {
  isValid(text: string): boolean;
  /** What the field says of another text. */
  text: string;
  /** The characters that can be typed. */
  keys?: RegExp;
  /** Blanks around the text come from pasting or from a phone's suggestions, and nobody sees them. */
  isTrimmed?: boolean;
}

/** By the names that templates use. */
export const validationTypes: Readonly<Record<string, ValidationType>> = {
  email: {
    isValid: (text) => regex.email.test(text.trim()),
    text: "This is no e-mail address.",
    keys: /\S/,
    isTrimmed: true,
  },
  url: {
    isValid: (text) => /^(?:https?|ftp):\/\//i.test(text) && URL.canParse(text),
    text: "This is no web address, such as https://example.com.",
  },
  alpha: {
    isValid: (text) => /^[a-z_]+$/i.test(text),
    text: "Only letters and _ are allowed.",
    keys: /[a-z_]/i,
  },
  alphanum: {
    isValid: (text) => /^\w+$/.test(text),
    text: "Only letters, digits and _ are allowed.",
    keys: /\w/,
  },
  location: {
    isValid: isLocation,
    text: "This field should be a location in the DD/DMS format",
    keys: /[\d\s(),+\-.°'"NSEWm]/i,
  },
};

/** Latitude and longitude in one form, in brackets or not, with the accuracy that a device adds or without. */
function isLocation(given: string): boolean {
  const text = withoutAccuracy(given);
  if (text.startsWith("(") !== text.endsWith(")")) return false;
  const parts = splitCoordinates(text);
  if (parts.length !== 2) return false;
  const [latitude, longitude] = parts;
  return (
    (regex.latitude.test(latitude) && regex.longitude.test(longitude)) ||
    (regex.latitudeDMS.test(latitude) && regex.longitudeDMS.test(longitude))
  );
}
