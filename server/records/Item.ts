/** Anything the server keeps: the members it knows, and whatever else a client sent along. */
export interface Item {
  [member: string]: unknown;
}
