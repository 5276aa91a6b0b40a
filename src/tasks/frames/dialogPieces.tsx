import type { ReactNode } from "react";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button, type ButtonLook } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import "./frames.css";

interface Action {
  label: string;
  onClick?: () => unknown;
  disabled?: boolean;
  /** Makes it the submit button of the form with this id. */
  form?: string;
}

interface DialogHeaderProps {
  title: string;
  /** More controls, before the one that closes. */
  buttons?: ReactNode;
  onClose: () => void;
}

export function DialogHeader({ title, buttons, onClose }: DialogHeaderProps) {
  const { t } = useTranslate();
  return (
    <header className="dialog-header">
      <h2>{title}</h2>
      {buttons}
      <IconButton glyph="xmark" label={t("controls.close")} onClick={onClose} />
    </header>
  );
}

/** The part between header and actions, which scrolls. */
export function DialogContent({ children }: { children: ReactNode }) {
  return <div className="dialog-content">{children}</div>;
}

interface ActionBarProps {
  primaryAction?: Action;
  secondaryAction?: Action;
  /** The destructive one: it stands apart from the others. */
  tertiaryAction?: Action;
}

export function ActionBar({ primaryAction, secondaryAction, tertiaryAction }: ActionBarProps) {
  return (
    <footer className="action-bar">
      {tertiaryAction && <ActionButton look="text" className="tertiary" {...tertiaryAction} />}
      {secondaryAction && <ActionButton look="outlined" {...secondaryAction} />}
      {/* Another button for each use: one that turned into a submit button during its click would submit. */}
      {primaryAction && <ActionButton key={primaryAction.form} look="primary" {...primaryAction} />}
    </footer>
  );
}

function ActionButton({ label, onClick, ...rest }: Action & { look: ButtonLook; className?: string }) {
  return (
    <Button type={rest.form ? "submit" : "button"} onClick={() => onClick?.()} {...rest}>
      {label}
    </Button>
  );
}
