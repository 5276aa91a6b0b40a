import type { Entity } from "./Entity";

type Row = Readonly<Record<string, unknown>>;

/** What a collection wants from its storage. Storages that can't do a part of it leave it to the collection's views. */
export interface ReadRequest {
  id?: string;
  /** Parameters of this read; a list repeats its parameter. */
  params?: Record<string, unknown>;
  /** The position of the first record asked for, and how many at most. */
  start?: number;
  limit?: number;
  /** Order and filters, on what the storage holds. A server takes its own as parameters. */
  sort?: readonly RowOrder[];
  filters?: readonly ((row: Row) => boolean)[];
  /** A failure is reported to the caller only. */
  silent?: boolean;
}

export interface RowOrder {
  by: string;
  descending?: boolean;
}

export interface ReadAnswer {
  /** Each record as the storage holds it. */
  data: readonly Record<string, unknown>[];
  /** How many records match in all, when the storage counts them. */
  total?: number;
}

/**
 * Where a collection keeps its records: a server, the device, an object database.
 * Each writing operation ends when the storage has taken the record, and takes over what the storage returned.
 */
export interface Storage<R extends Entity = Entity> {
  read(request: ReadRequest): Promise<ReadAnswer>;
  create(record: R): Promise<void>;
  update(record: R): Promise<void>;
  erase(record: R): Promise<void>;
  /** Takes records that their own checks refuse: what is typed on the device is kept. */
  readonly keepsInvalid?: boolean;
  /** Empties the storage itself. Only storages on the device have it. */
  clear?(): Promise<void>;
  /** Calls back with each record that another tab of this browser has written to the device. */
  followOtherTabs?(written: (row: Row) => void): void;
}
