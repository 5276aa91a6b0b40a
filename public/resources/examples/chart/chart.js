// An example of a company's own page: it says "ready", gets "init" with the rows, and says "rendered" or "failed".

function tell(command) {
  parent.postMessage(JSON.stringify({ command }), window.origin);
}

function draw(rows) {
  const most = Math.max(1, ...rows.map(({ column = 0 }) => column));
  const add = (properties) =>
    document.getElementById("chart").appendChild(Object.assign(document.createElement("div"), properties));
  for (const { style, color, column = 0, passed } of rows) {
    add({ textContent: [style, color].filter(Boolean).join(", ") });
    add({ className: passed ? "bar" : "bar failed" }).style.width = `${(100 * column) / most}%`;
    add({ textContent: column.toLocaleString() });
  }
}

window.addEventListener("message", ({ source, data }) => {
  if (source !== parent) return;
  try {
    const { command, projection } = JSON.parse(data);
    if (command !== "init") return;
    draw(projection.data);
    tell("rendered");
  } catch {
    tell("failed");
  }
});

tell("ready");
