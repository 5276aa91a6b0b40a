import { action, computed, observable, runInAction } from "mobx";
import { UserAvatar } from "../../embedded/controls/UserAvatar";
import { fromApiEndDate } from "../../embedded/dates";
import { ownUsers, partners } from "../../embedded/people";
import { memberKey, type Profile } from "../../embedded/records/directory";
import type { Task } from "../../embedded/records/Task";
import { service } from "../../embedded/services";
import {
  selectAssignedTasks,
  selectProfiles,
  selectProfilesByMemberKey,
  selectUnassignedTasks,
} from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate as t } from "../../embedded/translations/useTranslate";
import { type Day, dayOf, formatDay, startOf, sundayOf, today } from "./days";
import { type Bar, type Resource, type ResourceGroup, TimelineModel } from "./timeline/TimelineModel";

/** The page that the scheduler is a view of. */
export interface SchedulerPage {
  readonly selectedId: string | undefined;
  readonly isDrawerOpen: boolean;
  openTask(id: string): unknown;
  createTask(task: Partial<Task>): unknown;
}

interface Person extends Resource {
  /** Missing in the row of those whom nobody knows any more. */
  member?: Profile;
}

const UNKNOWN = "unknown";

/** Tasks as bars in the rows of their assignees. Every change of a bar is saved at once. */
export class SchedulerModel {
  @observable accessor isUnassignedOpen = false;
  /** The unassigned task that has just been created. */
  @observable accessor highlightedId: string | undefined;
  /** Bars stand where the user has put them only until their save has ended: then they are the store's again. */
  readonly #saving = observable.map<string, Bar>({}, { deep: false });
  /** A task that is as it was keeps its bar, which then is not drawn again. */
  readonly #known = new WeakMap<Task, Bar | undefined>();

  readonly timeline = new TimelineModel<Person>(
    {
      groups: () => this.#groups,
      bars: () => this.#bars,
      selectedId: () => this.page.selectedId,
      drawResource: drawPerson,
      drawTooltip,
      onBarClick: ({ id }) => this.openTask(id),
      onBarChange: (bar) => void this.saveEvent(bar),
      onEmptyDoubleClick: ({ member }, day) => this.#createTask(member, day),
    },
    sundayOf(today()),
  );

  constructor(readonly page: SchedulerPage) {}

  get isSaving(): boolean {
    return this.#saving.size > 0;
  }

  @computed get unassigned(): readonly Task[] {
    return selectUnassignedTasks(store).filter(({ id }) => !this.#saving.has(id));
  }

  goToToday(): void {
    this.timeline.scrollToDay(sundayOf(today()));
  }

  shift(weeks: number): void {
    this.timeline.shift(7 * weeks);
  }

  @action
  toggleUnassigned(): void {
    this.highlightedId = undefined;
    this.isUnassignedOpen = !this.isUnassignedOpen;
  }

  @action
  showNewUnassigned(id: string): void {
    this.highlightedId = id;
    this.isUnassignedOpen = true;
  }

  @action
  openTask(id: string): void {
    if (id === this.highlightedId) this.highlightedId = undefined;
    this.page.openTask(id);
  }

  async saveEvent(bar: Bar): Promise<void> {
    const tasks = service("ITaskService");
    if (!tasks.selectTaskById(bar.id)) return;
    const { task } = bar;
    runInAction(() => this.#saving.set(bar.id, { ...bar, readOnly: true }));
    try {
      const member = selectProfilesByMemberKey(store)[bar.resourceId];
      await tasks.updateTask({ ...task, ...assignmentTo(member), ...datesOf(bar, task) }, task);
    } finally {
      runInAction(() => this.#saving.delete(bar.id));
    }
  }

  @computed get #groups(): ResourceGroup<Person>[] {
    const personOf = (member: Profile): Person => ({ id: memberKey(member), name: member.name, member });
    const unknown = this.#hasUnknown ? [{ id: UNKNOWN, name: t("people.unknown") }] : [];
    return [
      {
        name: t("tasks.scheduler.group-is-partner-false"),
        resources: [...ownUsers().map(personOf), ...this.#deleted.map(personOf), ...unknown],
      },
      { name: t("tasks.scheduler.group-is-partner-true"), resources: partners().map(personOf) },
    ];
  }

  /** Deleted users have a row as long as tasks are theirs. */
  @computed get #deleted(): Profile[] {
    const owners = new Set(this.#storedBars.map(({ resourceId }) => resourceId));
    return selectProfiles(store).filter((profile) => profile.del && owners.has(memberKey(profile)));
  }

  @computed get #hasUnknown(): boolean {
    return this.#storedBars.some(({ resourceId }) => resourceId === UNKNOWN);
  }

  @computed get #storedBars(): Bar[] {
    return selectAssignedTasks(store).flatMap((task) => {
      if (!this.#known.has(task)) this.#known.set(task, barOf(task));
      return this.#known.get(task) ?? [];
    });
  }

  @computed get #bars(): Bar[] {
    const saving = new Map(this.#saving);
    return [...this.#storedBars.filter(({ id }) => !saving.has(id)), ...saving.values()];
  }

  #createTask(member: Profile | undefined, day: Day): void {
    this.page.createTask({ ...assignmentTo(member), startAt: startOf(day), endAt: startOf(day) });
  }
}

/** The bar of a task in stored form covers every day that the task touches. */
function barOf(task: Task): Bar | undefined {
  const { id, title, assignee, startAt, endAt } = task;
  if (!assignee || !startAt || !endAt || Date.parse(startAt) >= Date.parse(endAt)) return undefined;
  const start = dayOf(startAt);
  const lastDay = Math.max(start, dayOf(fromApiEndDate(endAt) ?? endAt));
  const key = memberKey(assignee);
  const resourceId = selectProfilesByMemberKey(store)[key] ? key : UNKNOWN;
  return { id, name: title, resourceId, start, end: lastDay + 1, task };
}

/** An end of the bar that the user hasn't moved keeps its time of day. */
function datesOf({ start, end }: Bar, task: Task): Pick<Task, "startAt" | "endAt"> {
  const before = barOf(task);
  return {
    startAt: start === before?.start ? task.startAt : startOf(start),
    endAt: end === before?.end ? task.endAt : startOf(end),
  };
}

/** Nothing, which leaves a task as it is, where nobody is known, or not any more. */
function assignmentTo(member: Profile | undefined): Partial<Task> | undefined {
  if (!member || member.del) return undefined;
  const { userId, tenantId } = member;
  return { assigneeUserId: userId, assigneePartnerId: userId ? undefined : tenantId };
}

function drawPerson({ name, member }: Person) {
  const isCompany = member && !member.userId;
  return (
    <>
      <UserAvatar name={name} photoUrl={member?.photoUrl} isCompany={isCompany} tooltip />
      <span className="ellipsis">{name}</span>
    </>
  );
}

function drawTooltip({ name, start, end }: Bar) {
  const dateOf = (day: Day) => ({ date: formatDay(day) });
  return (
    <>
      <b>{name}</b>
      <span>{t("tasks.scheduler.tooltip.start-date-label", dateOf(start))}</span>
      <span>{t("tasks.scheduler.tooltip.end-date-label", dateOf(end - 1))}</span>
    </>
  );
}
