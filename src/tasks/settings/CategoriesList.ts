import { action, compareStructural, observable, observableRef, runInAction } from "mobx";
import { textOperators } from "../../embedded/grid/DataColumn";
import { DataGridModel } from "../../embedded/grid/DataGridModel";
import { reorderColumn } from "../../embedded/grid/useTouchRowReorder";
import type { BusinessCategory } from "../../embedded/records/taskSettings";
import { service } from "../../embedded/services";
import { isRefusal, reloadIfFailed } from "../../embedded/services/reloadIfFailed";
import { selectBusinessCategories, selectCurrentUser } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate as t } from "../../embedded/translations/useTranslate";
import type { SettingKind } from "./SettingKind";
import { SettingsList } from "./SettingsList";

export const categoryKind: SettingKind<BusinessCategory> = {
  texts: "business-categories",
  load: () => service("IBusinessCategoryService").loadBusinessCategories(true),
  create: (body, key) => service("IBusinessCategoryService").createBusinessCategory({ body, key }),
  update: (body) => service("IBusinessCategoryService").updateBusinessCategory({ body }),
  remove: ({ id }) => service("IBusinessCategoryService").removeBusinessCategory({ path: { id } }),
  deleteQuestion: () => ({
    title: t("business-categories.confirmation.delete-category-title"),
    content: t("business-categories.confirmation.delete-category-content"),
    primaryAction: t("business-categories.confirmation.delete-category-button-confirm"),
    secondaryAction: t("business-categories.confirmation.delete-category-button-cancel"),
  }),
};

/**
 * The list of categories, which administrators can also put in order. Nothing is saved before that is done. Those who
 * only administrate tasks read it.
 */
export class CategoriesList extends SettingsList<BusinessCategory> {
  @observable accessor isReorderMode = false;
  @observable accessor isSendingOrder = false;
  /** The ids in the order that the user has given them; the members are always the store's. */
  @observableRef private accessor order: readonly string[] = [];
  @observableRef private accessor orderBefore: readonly string[] = [];

  /** Shown while reordering: all categories, neither sorted nor filtered. */
  readonly orderGrid = new DataGridModel<BusinessCategory>({
    columns: [reorderColumn(), { ...nameColumn(), render: ({ name }) => name }],
    rows: () => this.#ordered,
    getRowId: ({ id }) => id,
    rowHeight: 52,
  });

  constructor(readonly isReadOnly = !selectCurrentUser(store)?.roles?.includes("Admin")) {
    const value = ({ name }: BusinessCategory) => name;
    super({
      kind: categoryKind,
      records: () => selectBusinessCategories(store),
      columns: [{ ...nameColumn(), value, operators: textOperators(value) }],
      rowHeight: 52,
      isReadOnly,
    });
  }

  /** The user has moved something, and it isn't stored. */
  get hasNewOrder(): boolean {
    return (this.isReorderMode || this.isSendingOrder) && !compareStructural(this.order, this.orderBefore);
  }

  @action
  startReordering(): void {
    this.orderBefore = selectBusinessCategories(store).map(({ id }) => id);
    this.setOrder(this.orderBefore);
    this.isReorderMode = true;
  }

  @action
  setOrder(ids: readonly string[]): void {
    this.order = ids;
  }

  /**
   * Afterwards the rows are the store's again, also when the server has refused the order. What found no line stays to be
   * sent again.
   */
  async sendOrder(): Promise<void> {
    const ids = this.#ordered.map(({ id }) => id);
    const before = { ids: this.orderBefore };
    runInAction(() => {
      this.isReorderMode = false;
      this.isSendingOrder = true;
    });
    try {
      const order = { body: { ids }, before };
      await reloadIfFailed(
        service("IBusinessCategoryService").updateBusinessCategoriesOrder(order),
        categoryKind.load,
      );
      await store.businessCategories.whenSettled();
    } catch (error) {
      this.isReorderMode = !isRefusal(error);
      throw error;
    } finally {
      this.isSendingOrder = false;
    }
  }

  get #ordered(): BusinessCategory[] {
    const places = new Map(this.order.map((id, place) => [id, place]));
    const placeOf = ({ id }: BusinessCategory) => places.get(id) ?? places.size;
    return [...selectBusinessCategories(store)].sort((a, b) => placeOf(a) - placeOf(b));
  }
}

function nameColumn() {
  return { field: "name", headerName: t("business-categories.fields.name.label"), minWidth: 188, flex: 1 };
}
