import type { CSSProperties, ReactNode, Ref } from "react";
import { boxStyle } from "./boxStyle";
import { ComponentView, drawComponents } from "./ComponentView";
import { Container } from "./Container";
import { GridBox } from "./GridBox";
import { arrange } from "./layout/arrange";
import { readLayout } from "./layout/readLayout";

interface BoxOptions {
  ref?: Ref<HTMLDivElement>;
  className?: string;
  style?: CSSProperties;
}

drawComponents(Container, (container) =>
  boxOf(container, { ref: container.drawnAs, className: container.cls, style: boxStyle(container) }),
);

/** An element with everything that a container holds, placed by its layout. */
export function boxOf(container: Container, { ref, className, style }: BoxOptions = {}): ReactNode {
  const isGrid = readLayout(container).type === "grid";
  return (
    <div ref={ref} className={className} style={{ ...arrange(container), ...style }}>
      {isGrid ? (
        <GridBox container={container} />
      ) : (
        container.children.map((child) => <ComponentView key={child.id} component={child} />)
      )}
    </div>
  );
}
