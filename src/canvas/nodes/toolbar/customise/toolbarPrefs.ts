import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';
import {
  onSettingChangedElsewhere,
  readJsonSetting,
  settingsKeys,
  writeJsonSetting,
} from '@/common/settings';
import type { NodeToolbarAction, ToolbarKind } from '../records';

export interface ToolbarLayout {
  /** The pinned actions, in the order shown. */
  pinned: string[];
  hidden: string[];
}

/** A kind without an entry has the default layout. */
export type ToolbarPrefs = Partial<Record<ToolbarKind, ToolbarLayout>>;

type Tools = readonly Pick<NodeToolbarAction, 'id' | 'defaultHidden'>[];

const isLayout = (value: unknown) =>
  isRecord(value) && Array.isArray(value.pinned) && Array.isArray(value.hidden);

const isPrefs = (value: unknown): value is ToolbarPrefs =>
  isRecord(value) && Object.values(value).every(isLayout);

const readPrefs = () => readJsonSetting(settingsKeys.nodeToolbarPrefs, isPrefs, {});

export const useToolbarPrefs = create(readPrefs);
// All layouts are written together: with an old copy, this window would undo the other's changes.
onSettingChangedElsewhere(settingsKeys.nodeToolbarPrefs, () => useToolbarPrefs.setState(readPrefs(), true));

export const defaultPinnedIds = (tools: Tools) =>
  tools.filter(tool => !tool.defaultHidden).map(({ id }) => id);

/** An action that came after the layout was saved joins at the end, unless it is hidden by default. */
export function pinnedIds(layout: ToolbarLayout | undefined, tools: Tools): string[] {
  const { pinned = [], hidden = [] } = layout ?? {};
  return [...new Set([...pinned, ...defaultPinnedIds(tools).filter(id => !hidden.includes(id))])];
}

export const toolsOf = <Tool extends Tools[number]>(ids: readonly string[], tools: readonly Tool[]): Tool[] =>
  ids.flatMap(id => tools.find(tool => tool.id === id) ?? []);

export const isDefaultLayout = (pinned: readonly string[], tools: Tools) =>
  pinned.join() === defaultPinnedIds(tools).join();

/** The default is not stored, so that it can change with a later version. */
export function saveToolbarLayout(kind: ToolbarKind, pinned: string[], tools: Tools): void {
  const hidden = tools.map(({ id }) => id).filter(id => !pinned.includes(id));
  useToolbarPrefs.setState({ [kind]: isDefaultLayout(pinned, tools) ? undefined : { pinned, hidden } });
  writeJsonSetting(settingsKeys.nodeToolbarPrefs, useToolbarPrefs.getState());
}
