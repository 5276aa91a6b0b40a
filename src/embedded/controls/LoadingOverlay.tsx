import CircularProgress from "@mui/material/CircularProgress";
import { classNames } from "../../ui/classNames";
import { useTranslate } from "../translations/useTranslate";
import "./controls.css";

interface LoadingOverlayProps {
  hideBackdrop?: boolean;
  size?: "sm" | "lg";
}

/** A spinner over its parent. It appears after a moment, so that quick answers cause no flash. */
export function LoadingOverlay({ hideBackdrop, size = "lg" }: LoadingOverlayProps) {
  const { t } = useTranslate();
  return (
    <div className={classNames("loading-overlay", !hideBackdrop && "backdrop")}>
      <CircularProgress size={size === "lg" ? 36 : 20} aria-label={t("controls.loading")} />
    </div>
  );
}
