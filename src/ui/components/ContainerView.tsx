import { boxStyle } from "./boxStyle";
import { ComponentView, drawComponents } from "./ComponentView";
import { Container } from "./Container";

drawComponents(Container, (container) => (
  <div ref={container.drawnAs} className={container.cls} style={boxStyle(container)}>
    {container.children.map((child) => (
      <ComponentView key={child.id} component={child} />
    ))}
  </div>
));
