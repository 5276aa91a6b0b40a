/** Has the browser save the file at a web address. The page stays, whatever the address answers. */
export function saveFile(address: string): void {
  const { href, protocol } = new URL(address, location.href);
  if (!/^https?:$/.test(protocol)) throw new Error(`"${protocol}" is no address of a file.`);
  Object.assign(document.createElement("a"), { href, download: "" }).click();
}
