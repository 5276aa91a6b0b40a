import "./views";

/** `Field` with all its types. What the first visit waits for takes it from `textFields`, without the others' code. */
export { type Binding, Field, FormOfFields } from "./textFields";
