/** How an accent is called on screen: "deepOrange" is "Deep Orange". */
export function accentColorLabel(name: string): string {
  const words = name.replace(/[A-Z]/g, " $&");
  return words.charAt(0).toUpperCase() + words.slice(1);
}
