/** Runs a script in the page. One that fails leaves nothing behind, so that it can be loaded again. */
export function loadScript(src: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const script = Object.assign(document.createElement("script"), { src });
    script.onload = () => resolve();
    script.onerror = () => {
      script.remove();
      reject(new Error(`${src} can't be loaded.`));
    };
    document.head.append(script);
  });
}
