import IconButton, { type IconButtonProps } from "@mui/material/IconButton";
import { alpha, styled } from "@mui/material/styles";

export interface AppIconButtonProps extends IconButtonProps {
  selected?: boolean;
}

/** An icon button that is tinted in its color while it is pointed at, pressed or selected. */
export const AppIconButton = styled(IconButton, {
  shouldForwardProp: (name) => name !== "selected",
})<AppIconButtonProps>(({ theme: { palette }, color, selected }) => {
  const { main } = palette[!color || color === "inherit" || color === "default" ? "primary" : color];
  const pressed = alpha(main, palette.action.focusOpacity);
  return {
    fontSize: "1.6rem",
    backgroundColor: selected ? pressed : undefined,
    "&:hover": { backgroundColor: selected ? pressed : alpha(main, palette.action.hoverOpacity) },
    "&:active": { backgroundColor: pressed },
  };
});
