/*
 * Frames the form of a settings record with a back button and title above it and the actions
 * below. The form comes in as children, and the submit button, which stands outside of it, reaches
 * it through its id. One flag switches the texts between creating and editing.
 */
import type { ReactNode } from "react";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { Button } from "../../ui/buttons/Button";
import { ActionBar } from "./dialogPieces";

interface SettingsEditorFrameProps {
  subjectTitle: string;
  subTitle?: string;
  backButtonLabel: string;
  isCreateNew: boolean;
  /** For the back button, too. */
  onCancelClick: () => void;
  /**
   * Not offered while creating, as there is no record to delete yet.
   */
  onDeleteClick: () => void;
  /**
   * Must be the id of the form element among the children, or the primary button has nothing to
   * submit.
   */
  submitFormId: string;
  /**
   * Locks the primary button alone; going back, cancelling and deleting stay possible.
   */
  isSubmitDisabled: boolean;
  children: ReactNode;
}

export function SettingsEditorFrame(props: SettingsEditorFrameProps) {
  const { subjectTitle, subTitle, isCreateNew, onCancelClick, onDeleteClick, children } = props;
  const { t } = useTranslate();
  return (
    <div className="settings-editor">
      <header>
        <Button look="text" glyph="chevron-left" onClick={onCancelClick}>
          {props.backButtonLabel}
        </Button>
        <h2>
          {t(isCreateNew ? "action-button-label.create" : "action-button-label.edit")} {subjectTitle}
        </h2>
        {subTitle && <p>{subTitle}</p>}
      </header>
      {children}
      <ActionBar
        tertiaryAction={
          isCreateNew ? undefined : { label: t("drawer.delete-button-label"), onClick: onDeleteClick }
        }
        secondaryAction={{ label: t("drawer.cancel-button-label"), onClick: onCancelClick }}
        primaryAction={{
          label: t(isCreateNew ? "drawer.create-button-label" : "drawer.edit-button-label"),
          form: props.submitFormId,
          disabled: props.isSubmitDisabled,
        }}
      />
    </div>
  );
}
