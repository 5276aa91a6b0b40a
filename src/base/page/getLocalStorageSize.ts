const BYTES_PER_CHARACTER = 2;
const MEGABYTE = 1024 * 1024;

/** How much the page keeps in its local storage, in megabytes, rounded up to two decimals. */
export function getLocalStorageSize(): number {
  const characters = Object.values({ ...localStorage }).join("").length;
  return Math.ceil((characters * BYTES_PER_CHARACTER * 100) / MEGABYTE) / 100;
}
