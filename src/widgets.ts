/** The directory of the house: what every screen takes and answers. Declared before it is built. */
export interface Screens {
  "vexo-login": { inputs: undefined; answer: boolean };
  "vexo-switch-account": { inputs: undefined; answer: undefined };
  "account-setpassword": { inputs: undefined; answer: undefined };
  "vexo-progress": { inputs: undefined; answer: undefined };
  "vexo-service-tenants": { inputs: { createAccount?: object }; answer: undefined };
  portal: { inputs: { focusedForm?: unknown }; answer: undefined };
}
