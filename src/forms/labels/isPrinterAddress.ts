const NUMBER = "(?:25[0-5]|2[0-4]\\d|1\\d\\d|\\d{1,2})";
const ADDRESS = new RegExp(`^(?:https?://)?(?!0)${NUMBER}(?:\\.${NUMBER}){3}$`);

/** Whether a text is an IP address, with http:// or https:// in front or not. */
export function isPrinterAddress(text: string): boolean {
  return ADDRESS.test(text);
}
