const prefix = "vexo-state-";

/** How people left a view: widths, columns, the tab that was open. Kept on this device, under the view's own id. */
export const viewState = {
  load<T>(id: string): T | undefined {
    const text = localStorage.getItem(prefix + id);
    if (!text) return;
    try {
      return JSON.parse(text) as T;
    } catch {
      localStorage.removeItem(prefix + id); // written by nobody we know: the view starts as new
    }
  },

  save(id: string, state: unknown): void {
    try {
      localStorage.setItem(prefix + id, JSON.stringify(state));
    } catch {
      // A full device forgets how a view was left, and nothing else.
    }
  },
};
