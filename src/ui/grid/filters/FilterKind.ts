/** placeholder */
export type FilterKind = string;
