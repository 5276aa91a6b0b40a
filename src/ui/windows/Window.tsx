import { IconButton, Paper, Typography } from "@mui/material";
import { styled } from "@mui/material/styles";
import { type ReactNode, useId } from "react";
import { createPortal } from "react-dom";
import { Glyph } from "../Glyph";
import type { CloseReason } from "./Layer";
import { LayerContext, useLayer } from "./useLayer";

export interface WindowProps {
  title?: ReactNode;
  /** Icon in front of the title, as a code point. */
  glyph?: number;
  /** Second line under the title. */
  subtitle?: ReactNode;
  /** Tools in the header, before the close tool. */
  tools?: ReactNode;
  /** Buttons at the foot. */
  buttons?: ReactNode;
  width?: number | string;
  height?: number | string;
  fullScreen?: boolean;
  /** What lies beneath can't be reached while it is open. */
  modal?: boolean;
  /** Without it, there is no close tool and Escape does nothing. */
  onClose?: (reason: CloseReason) => void;
  children?: ReactNode;
}

export function Window({
  title,
  glyph,
  subtitle,
  tools,
  buttons,
  modal = true,
  onClose,
  ...rest
}: WindowProps) {
  const { layer, ref } = useLayer({ modal, close: onClose });
  const titleId = useId();
  const { width = 480, height, fullScreen, children } = rest;
  return createPortal(
    <LayerContext value={layer}>
      <Backdrop ref={ref} tabIndex={-1}>
        <Panel
          role="dialog"
          aria-modal={modal}
          aria-labelledby={titleId}
          elevation={8}
          square={fullScreen}
          style={fullScreen ? { width: "100%", height: "100%" } : { width, height }}
        >
          <Header>
            {glyph && <Glyph code={glyph} />}
            <div style={{ flex: 1, minWidth: 0 }}>
              <Typography id={titleId} variant="h4" component="h2">
                {title}
              </Typography>
              {subtitle && <Typography variant="body3">{subtitle}</Typography>}
            </div>
            {tools}
            {onClose && (
              <IconButton aria-label="Close" onClick={() => onClose("tool")}>
                <Glyph code={0xf00d} />
              </IconButton>
            )}
          </Header>
          <Body>{children}</Body>
          {buttons && <Foot>{buttons}</Foot>}
        </Panel>
      </Backdrop>
    </LayerContext>,
    document.body,
  );
}

const Backdrop = styled("div")({
  position: "fixed",
  inset: 0,
  display: "flex",
  alignItems: "center",
  justifyContent: "center",
  backgroundColor: "rgba(25, 36, 52, 0.4)",
  outline: "none",
});

const Panel = styled(Paper)({
  display: "flex",
  flexDirection: "column",
  maxWidth: "100%",
  maxHeight: "100%",
});

const Header = styled("header")({ display: "flex", alignItems: "center", gap: 12, padding: "12px 16px" });
const Body = styled("div")({ flex: 1, minHeight: 0, overflow: "auto", padding: "4px 16px 16px" });
const Foot = styled("footer")({
  display: "flex",
  justifyContent: "flex-end",
  gap: 8,
  padding: "8px 16px 16px",
});
