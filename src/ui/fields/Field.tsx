import "./views";

/**
 * `Field` with all its types. The sign-in window and message boxes take it from `textFields`: the first visit waits for
 * no other type.
 */
export { type Binding, Field, FormOfFields } from "./textFields";
