import type { ReactNode } from "react";
import { Example } from "./Example";

/** Fields side by side, aligned by their labels as in a window. */
export function FieldExample({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Example title={title}>
      <div className="example-fields">{children}</div>
    </Example>
  );
}
