import { observer } from "mobx-react-lite";
import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactElement,
  type ReactNode,
  useContext,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
} from "react";
import { createPortal } from "react-dom";
import { IconButton } from "../buttons/IconButton";
import { classNames } from "../classNames";
import { Glyph } from "../Glyph";
import type { Icon } from "../icons";
import { isComposing } from "../isComposing";
import { pageSize } from "../pageSize";
import { ScreenContext } from "../screens/ScreenContext";
import type { CloseReason } from "./Layer";
import { Mask } from "./Mask";
import { LayerContext, useLayer } from "./useLayer";
import { type FrameSettings, useWindowFrame } from "./useWindowFrame";
import "./window.css";
import { windowStack } from "./WindowStack";

const MAIN_BUTTON = ".window-foot :is(.vexo-button-contained-primary, button:only-child)";

export interface WindowProps extends FrameSettings {
  title?: ReactNode;
  /** Icon in front of the title, or any other element. */
  icon?: Icon | ReactElement;
  /** Second line under the title. */
  subtitle?: ReactNode;
  /** What the window tells or asks. It stands above the rest, and is read aloud with the title. */
  message?: ReactNode;
  /** Tools in the header, before the close tool. */
  tools?: ReactNode;
  /** Stands in place of the header, and closes the window itself. The title is only read aloud then. */
  toolbar?: ReactNode;
  /** Buttons at the foot, the main one last. What only leads elsewhere comes first, before a "space". */
  buttons?: ReactNode;
  /** Enter in a field, or while nothing has the focus, presses the main button, or the only one. */
  submitsOnEnter?: boolean;
  /** What lies beneath can't be reached while the window is open. */
  modal?: boolean;
  /** The window takes the focus, although it isn't modal. */
  takesFocus?: boolean;
  /** Without it, there is no close tool and Escape does nothing. */
  onClose?: (reason: CloseReason) => void;
  /** The user may drag the window by its header, */
  movable?: boolean;
  /** change its size, */
  resizable?: boolean;
  /** or let it fill the page. */
  maximizable?: boolean;
  /** What the window grows out of when it opens. */
  origin?: Element;
  className?: string;
  /** For the part between header and foot, which scrolls. */
  bodyStyle?: CSSProperties;
  children?: ReactNode;
}

/** A window, as long as it is drawn. It stays in the middle of the page. */
export const Window = observer((props: WindowProps) => {
  const { modal = true, takesFocus, origin, onClose, className, message, toolbar, children } = props;
  const screen = useContext(ScreenContext);
  const mask = screen?.mask;
  const masked = mask?.text !== undefined;
  const { layer, ref } = useLayer({ modal, takesFocus, close: masked ? undefined : onClose });
  const panel = useRef<HTMLElement>(null);
  // What the user works beside stays out of the way.
  const isLow = pageSize.isLow && (modal || takesFocus);
  const frame = useWindowFrame(panel, isLow ? { ...props, fullScreen: true } : props);
  const titleId = useId();
  const messageId = useId();
  const openings = screen?.openings ?? 1;

  useEffect(() => {
    if (openings > 1) windowStack.bringToFront(layer);
  }, [layer, openings]);

  useLayoutEffect(() => {
    if (origin && panel.current) growFrom(panel.current, origin);
  }, [origin]);
  // The on-screen keyboard moves the page beneath.
  useLayoutEffect(() => (frame.isFull && origin ? keepScroll(origin) : undefined), [origin, frame.isFull]);
  const { height } = pageSize;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is for each new height
  useLayoutEffect(() => keepInView(panel.current), [height]);

  return createPortal(
    <LayerContext value={layer}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its keys come from the fields in it */}
      <div
        ref={ref}
        tabIndex={-1}
        className={modal ? "window-layer modal" : "window-layer"}
        style={{ height }}
        onKeyDown={props.submitsOnEnter ? pressMainButton : undefined}
        onPointerDown={modal ? undefined : () => windowStack.bringToFront(layer)}
      >
        <section
          ref={panel}
          role="dialog"
          aria-modal={modal}
          aria-labelledby={props.title && !toolbar ? titleId : undefined}
          aria-label={toolbar ? String(props.title) : undefined}
          aria-describedby={message ? messageId : undefined}
          tabIndex={-1}
          className={classNames("window", frame.isFull && "full", isLow && "low", className)}
          style={frame.style}
        >
          {toolbar ?? <Header {...props} titleId={titleId} frame={frame} />}
          <div className="window-body" style={props.bodyStyle}>
            {message && <div id={messageId}>{message}</div>}
            {children}
          </div>
          {props.buttons && <footer className="window-foot">{props.buttons}</footer>}
          {props.resizable && !frame.isFull && <div className="window-grip" onPointerDown={frame.resize} />}
          <Mask text={mask?.text} overWindows={mask?.overWindows} />
        </section>
      </div>
    </LayerContext>,
    document.body,
  );
});

/** Lets an element grow out of another one, such as the button that opened it. */
function growFrom(element: Element, origin: Element): void {
  if (!origin.isConnected || matchMedia("(prefers-reduced-motion: reduce)").matches) return;
  const from = origin.getBoundingClientRect();
  const to = element.getBoundingClientRect();
  const x = from.left + from.width / 2 - to.left - to.width / 2;
  const y = from.top + from.height / 2 - to.top - to.height / 2;
  const size = Math.max(0.05, from.width / to.width);
  const start = { transform: `translate(${x}px, ${y}px) scale(${size})`, opacity: 0.3 };
  element.animate([start, { transform: "none", opacity: 1 }], { duration: 180, easing: "ease-out" });
}

/** Notes how far everything around an element is scrolled. Returns the function that scrolls it back. */
function keepScroll(element: Element): () => void {
  const offsets: [Element, number, number][] = [];
  for (let around = element.parentElement; around; around = around.parentElement)
    if (around.scrollHeight > around.clientHeight || around.scrollWidth > around.clientWidth)
      offsets.push([around, around.scrollLeft, around.scrollTop]);
  return () => {
    for (const [around, left, top] of offsets) around.scrollTo({ left, top, behavior: "instant" });
  };
}

/** What is typed into stays in view when the keyboard takes room from the window. */
function keepInView(window: HTMLElement | null): void {
  const focused = document.activeElement;
  if (focused !== window && window?.contains(focused)) focused?.scrollIntoView({ block: "nearest" });
}

function pressMainButton({ key, target, currentTarget, nativeEvent }: KeyboardEvent): void {
  const { defaultPrevented, repeat } = nativeEvent;
  if (key !== "Enter" || defaultPrevented || repeat || isComposing(nativeEvent)) return;
  const focused = target as Element;
  const isWindow = focused === currentTarget || focused.parentElement === currentTarget;
  if (!isWindow) {
    if (!(focused instanceof HTMLInputElement) || !currentTarget.contains(focused)) return;
    // Lists and grids have their own use for the key.
    if (focused.closest("[aria-expanded=true], .vexo-grid")) return;
  }
  // The key has just handed over what was typed: the button may be enabled only once that is drawn.
  queueMicrotask(() => currentTarget.querySelector<HTMLElement>(MAIN_BUTTON)?.click());
}

interface HeaderProps extends WindowProps {
  titleId: string;
  frame: ReturnType<typeof useWindowFrame>;
}

function Header({
  title,
  titleId,
  icon,
  subtitle,
  tools,
  onClose,
  movable,
  maximizable,
  frame,
}: HeaderProps) {
  if (!title && !tools && !onClose) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: moving a window is for pointers; its tools do the rest
    <header
      className={movable ? "window-header movable" : "window-header"}
      onPointerDown={movable ? frame.move : undefined}
      onDoubleClick={maximizable ? frame.toggleMaximized : undefined}
    >
      {typeof icon === "object" ? icon : icon && <Glyph code={icon} />}
      <div className="window-titles">
        <h2 id={titleId}>{title}</h2>
        {subtitle && <p>{subtitle}</p>}
      </div>
      {tools}
      {maximizable && (frame.maximized || !frame.isFull) && (
        <IconButton
          glyph={frame.maximized ? "window-restore" : "window-maximize"}
          label={frame.maximized ? "Restore" : "Maximize"}
          onClick={frame.toggleMaximized}
        />
      )}
      {onClose && <IconButton glyph="xmark" label="Close" onClick={() => onClose("tool")} />}
    </header>
  );
}
