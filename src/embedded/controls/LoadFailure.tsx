import { Button } from "../../ui/buttons/Button";
import { useTranslate } from "../translations/useTranslate";
import "./controls.css";

/** Stands above a list whose last load has failed: its rows, if it has any, are not those that were asked for. */
export function LoadFailure({ onRetry }: { onRetry: () => unknown }) {
  const { t } = useTranslate();
  return (
    <p className="load-failure" role="alert">
      {t("load-failure.message")}
      <Button look="text" onClick={onRetry}>
        {t("load-failure.retry")}
      </Button>
    </p>
  );
}
