/** The page of Vexo's own into which a company's page is written, and what that may do there. */
export const customPageFrame = {
  path: "/resources/custom-page.html",
  /** Without "allow-same-origin": the page gets neither the user's session nor the device's storage. */
  sandbox: "allow-scripts allow-modals allow-popups allow-downloads",
};
