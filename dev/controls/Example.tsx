import type { ReactNode } from "react";

interface ExampleProps {
  title: string;
  /** For what needs a room of its own, such as a layout. */
  height?: number;
  children: ReactNode;
}

/** One control, or one state of it, with its name. */
export function Example({ title, height, children }: ExampleProps) {
  return (
    <section className="example">
      <h2>{title}</h2>
      <div className={height ? "example-room" : "example-row"} style={{ height }}>
        {children}
      </div>
    </section>
  );
}

/** Fields side by side, aligned by their labels as in a window. */
export function FieldExample({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Example title={title}>
      <div className="example-fields">{children}</div>
    </Example>
  );
}
