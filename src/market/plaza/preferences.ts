import { create } from 'zustand';
import { createAccountStore } from '@/account/accountStore';
import {
  readJsonSetting,
  readSetting,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';
import type { ListingKind, WorkMode } from '../records';

export type Density = 'loose' | 'normal' | 'dense';

export const densityOptions: readonly { value: Density; label: string }[] = [
  { value: 'loose', label: '大图' },
  { value: 'normal', label: '标准' },
  { value: 'dense', label: '紧凑' },
];

const isDensity = (value: unknown): value is Density => densityOptions.some(option => option.value === value);
const isTexts = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every(entry => typeof entry === 'string');

/** How the plaza's lists look, the same in all of them. */
export const usePlazaLook = create(() => {
  const density = readSetting(settingsKeys.plazaDensity);
  return {
    density: isDensity(density) ? density : ('normal' as Density),
    isDrawerOpen: readSetting(settingsKeys.plazaCategoriesOpen) === '1',
  };
});

export function chooseDensity(density: Density): void {
  writeSetting(settingsKeys.plazaDensity, density);
  usePlazaLook.setState({ density });
}

export function toggleDrawer(isDrawerOpen = !usePlazaLook.getState().isDrawerOpen): void {
  writeSetting(settingsKeys.plazaCategoriesOpen, isDrawerOpen ? '1' : '0');
  usePlazaLook.setState({ isDrawerOpen });
}

export const expandedCategories = {
  read: () => readJsonSetting(settingsKeys.plazaExpandedCategories, isTexts, []),
  write: (ids: readonly string[]) => writeJsonSetting(settingsKeys.plazaExpandedCategories, ids),
};

export interface PlazaFilterState {
  board: ListingKind;
  /** As committed. One that begins with "#" looks for topics. */
  kw: string;
  mode: WorkMode | null;
  /** Filters prompts only. */
  typeId: number | null;
  categoryId: string | null;
  tagId: string | null;
  rank: string;
}

const defaultFilters = (board: ListingKind): PlazaFilterState => ({
  board,
  kw: '',
  mode: null,
  typeId: null,
  categoryId: null,
  tagId: null,
  rank: 'recommended',
});

export type StyleScope = 'plaza' | 'favorites' | 'recent';

export interface StyleChoice {
  scope: StyleScope;
  categoryId: string | null;
  mediaType: 'all' | 'image' | 'video';
  keyword: string;
}

interface PlazaMemory {
  filters: Partial<Record<ListingKind, PlazaFilterState>>;
  style: StyleChoice;
}

const memory = createAccountStore<PlazaMemory>({
  filters: {},
  style: { scope: 'plaza', categoryId: null, mediaType: 'all', keyword: '' },
});

export const usePlazaMemory = memory.useStore;

const initialFilters = {
  free: defaultFilters('free'),
  fixed: defaultFilters('fixed'),
  auction: defaultFilters('auction'),
};

const updaters = Object.fromEntries(
  (['free', 'fixed', 'auction'] as const).map(board => [
    board,
    (change: Partial<PlazaFilterState>) =>
      memory.useStore.setState(({ filters }) => ({
        filters: { ...filters, [board]: { ...(filters[board] ?? initialFilters[board]), ...change } },
      })),
  ]),
) as Record<ListingKind, (change: Partial<PlazaFilterState>) => void>;

/** What was chosen last, until the page or the login ends. */
export function usePlazaFilters(board: ListingKind) {
  const state = memory.useStore(({ filters }) => filters[board]) ?? initialFilters[board];
  return [state, updaters[board]] as const;
}

export const filterPlaza = (board: ListingKind, change: Partial<PlazaFilterState>) => updaters[board](change);
