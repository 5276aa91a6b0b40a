import { raise } from "../events/raise";

type Handler = (error: unknown) => void;

let handle: Handler = (error) => raise({ msg: `The device can't store this: ${error}` });

/** Sets what notifies the user when the device is full, or lets nothing be stored. */
export function handleStorageFailuresWith(handler: Handler): void {
  handle = handler;
}

/** Reports a write that the device refused. The record stays in memory, and is written at the next occasion. */
export function reportStorageFailure(error: unknown): void {
  handle(error);
}
