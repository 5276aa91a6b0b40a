import { observableRef, runInAction } from "mobx";
import type { GridModel } from "../../ui/grid/GridModel";
import { ViewController } from "../../ui/screens";
import type { RowRecord } from "./RowRecord";

/** A window with rows of a data view. Without them it has nothing to show, and closes. */
export abstract class RowsController<Inputs, Answer = undefined> extends ViewController<Inputs, Answer> {
  @observableRef accessor grid: GridModel<RowRecord> | undefined;

  protected async showGrid(load: () => Promise<GridModel<RowRecord>>): Promise<void> {
    await this.setLoading();
    try {
      const grid = await load();
      runInAction(() => {
        this.grid = grid;
      });
    } catch (error) {
      this.end();
      throw error;
    } finally {
      void this.setLoading(false);
    }
  }
}
