import { containsQuery } from '@/common/texts';
import { generateUUID } from '../../model/ids';
import type { EditorProject, ProjectMetadata } from '../../model/project';

export type ProjectSortOption = `${'name' | 'duration' | 'createdAt' | 'updatedAt'}-${'asc' | 'desc'}`;

export interface ProjectQuery {
  searchQuery: string;
  sortOption: ProjectSortOption;
}

export function filterAndSortProjects(
  projects: readonly ProjectMetadata[],
  { searchQuery, sortOption }: ProjectQuery,
): ProjectMetadata[] {
  const [field, direction] = sortOption.split('-') as ['name', string];
  const sign = direction === 'asc' ? 1 : -1;
  return projects
    .filter(({ name }) => containsQuery([name], searchQuery))
    .sort((a, b) => sign * (Number(a[field] > b[field]) - Number(a[field] < b[field])));
}

/** Lists the project in place of its old entry, else first. */
export function withProjectEntry(
  projects: readonly ProjectMetadata[],
  entry: ProjectMetadata,
): ProjectMetadata[] {
  if (!projects.some(({ id }) => id === entry.id)) return [entry, ...projects];
  return projects.map(other => (other.id === entry.id ? entry : other));
}

function splitCopyName(name: string): { number: number; base: string } {
  const [, digits, base = name] = /^\((\d+)\)\s+(.+)$/s.exec(name) ?? [];
  return { number: Number(digits ?? 0), base };
}

/** Named "(1) Trip", "(2) Trip", …, going on from the highest number among `takenNames`. */
export function copyProject(source: EditorProject, takenNames: readonly string[]): EditorProject {
  const { base } = splitCopyName(source.metadata.name);
  const numbers = takenNames.map(splitCopyName).flatMap(taken => (taken.base === base ? [taken.number] : []));
  const name = `(${Math.max(0, ...numbers) + 1}) ${base}`;
  const now = new Date();
  return {
    ...source,
    metadata: { ...source.metadata, id: generateUUID(), name, createdAt: now, updatedAt: now },
  };
}
