import { observer } from "mobx-react-lite";
import type { Entity } from "../../../base/records/Entity";
import type { GridModel } from "../GridModel";

interface SummaryProps<R extends Entity> {
  grid: GridModel<R>;
  records: readonly R[];
  className: string;
}

export const SummaryCells = observer(function SummaryCells<R extends Entity>(props: SummaryProps<R>) {
  return <div role="row" className={props.className} />;
});
