import { timeOfId } from '@/common/recordId';
import { formatRelativeTime } from '@/common/relativeTime';
import { containsQuery } from '@/common/texts';
import type { ProjectSyncStatus } from '@/projects/cloud/records';
import type { ProjectListEntry } from '@/storage/projects/records';

export type SortKey = 'modified' | 'created' | 'name' | 'nodes';
export type SortDirection = 'asc' | 'desc';

export interface HomeSort {
  key: SortKey;
  dir: SortDirection;
}

interface SortRule {
  label: string;
  /** The direction in which people look first. */
  dir: SortDirection;
  compare(a: ProjectListEntry, b: ProjectListEntry): number;
}

/** Made when it is needed: reading its tables would slow down every start. */
let names: Intl.Collator | undefined;

/** Chinese names by their pinyin, and "第 2 集" before "第 10 集". */
function compareNames(a: string, b: string): number {
  names ??= new Intl.Collator('zh-CN', { numeric: true });
  return names.compare(a, b);
}

export const sortRules: Record<SortKey, SortRule> = {
  modified: { label: '最近修改', dir: 'desc', compare: (a, b) => a.lastModified - b.lastModified },
  created: {
    label: '创建时间',
    dir: 'desc',
    compare: (a, b) => (timeOfId(a.id) ?? 0) - (timeOfId(b.id) ?? 0),
  },
  name: { label: '名称', dir: 'asc', compare: (a, b) => compareNames(a.name, b.name) },
  nodes: { label: '节点数', dir: 'desc', compare: (a, b) => a.nodeCount - b.nodeCount },
};

/** The projects whose names hold the query, in the order that the user chose. */
export function listProjects(
  projects: readonly ProjectListEntry[],
  query: string,
  { key, dir }: HomeSort,
): ProjectListEntry[] {
  const found = projects.filter(({ name }) => containsQuery([name], query));
  const sign = dir === 'asc' ? 1 : -1;
  return found.toSorted((a, b) => sign * sortRules[key].compare(a, b));
}

/** What a card or a row shows of a project. */
export interface ProjectCardView {
  id: string;
  name: string;
  nodeCount: number;
  thumbnail?: string;
  coverPinned?: boolean;
  relativeTime: string;
  /** Absent for projects whose ids don't tell when they were made. */
  createdText?: string;
  originalityPctBp?: number;
  /** Missing for a project that isn't linked to the cloud. */
  sync?: ProjectSyncStatus;
}

export function viewOfProject(entry: ProjectListEntry, now: number): ProjectCardView {
  const { id, name, nodeCount, thumbnail, coverPinned, originalityPctBp, lastModified } = entry;
  const created = timeOfId(id);
  return {
    id,
    name,
    nodeCount,
    thumbnail,
    coverPinned,
    relativeTime: formatRelativeTime(lastModified, now),
    createdText: created === undefined ? undefined : new Date(created).toLocaleDateString('zh-CN'),
    originalityPctBp,
  };
}
