/*
 * Offers buttons that download the partners or the users as CSV. Each passes a function to a
 * common button, so the service is looked up and asked only on a click.
 */
import { service } from "../services";
import type { Download } from "../services/Download";
import { useTranslate } from "../translations/useTranslate";
import { DownloadButton } from "./DownloadButton";

export function ExportPartnersAsCSVButton() {
  return <CsvButton dataProvider={() => service("IPartnerService").getPartnersDataForDownload()} />;
}

export function ExportUsersAsCSVButton() {
  return <CsvButton dataProvider={() => service("ITenantUserService").getUsersDataForDownload()} />;
}

/**
 * Sets no default filename, so the name has to come with the service's answer.
 */
function CsvButton({ dataProvider }: { dataProvider: () => Promise<Download | undefined> }) {
  const { t } = useTranslate();
  return (
    <DownloadButton dataType="csv" dataProvider={dataProvider}>
      {t("export-as-csv.label")}
    </DownloadButton>
  );
}
