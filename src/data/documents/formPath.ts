/** The path of a document on the server, or of something below it. An empty last part gives a slash at the end. */
export function formPath(formId: string | undefined, ...below: (string | number)[]): string {
  return ["form", formId ?? "", ...below].map(encodeURIComponent).join("/");
}
