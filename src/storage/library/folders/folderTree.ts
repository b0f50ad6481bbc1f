import type { LibraryFolderDef } from './records';

type Folders = readonly LibraryFolderDef[];

export interface FolderRow {
  folder: LibraryFolderDef;
  /** 0 for a root. */
  depth: number;
  /** The root first. */
  ancestorIds: string[];
  hasChildren: boolean;
}

const deepestLevel = 3;

const findFolder = (folders: Folders, id: string | undefined) => folders.find(folder => folder.id === id);

export const rootFolders = (folders: Folders) => folders.filter(({ parentId }) => !parentId);

export const rootFoldersOf = (folders: Folders, categoryId: string) =>
  rootFolders(folders).filter(folder => folder.categoryId === categoryId);

export const childFolders = (folders: Folders, id: string) =>
  folders.filter(({ parentId }) => parentId === id);

export function folderDescendants(folders: Folders, id: string): Set<string> {
  const found = new Set([id]);
  for (const parentId of found) for (const child of childFolders(folders, parentId)) found.add(child.id);
  found.delete(id);
  return found;
}

/** From the root down to the folder; empty when there is no such folder. */
export function folderPath(folders: Folders, id: string): string[] {
  const path: string[] = [];
  let folder = findFolder(folders, id);
  while (folder && !path.includes(folder.id)) {
    path.unshift(folder.id);
    folder = findFolder(folders, folder.parentId);
  }
  return path;
}

export const categoryOfFolder = (folders: Folders, id: string): string | undefined =>
  findFolder(folders, folderPath(folders, id)[0])?.categoryId;

export function canCreateFolderUnder(folders: Folders, parentId: string): boolean {
  const level = folderPath(folders, parentId).length;
  return level > 0 && level < deepestLevel;
}

export function canMoveFolder(folders: Folders, movingId: string, targetId: string): boolean {
  const targetPath = folderPath(folders, targetId);
  if (targetPath.length === 0 || targetPath.includes(movingId)) return false;
  const levelOf = (id: string) => folderPath(folders, id).length;
  const lowest = Math.max(...[movingId, ...folderDescendants(folders, movingId)].map(levelOf));
  return targetPath.length + (lowest - levelOf(movingId) + 1) <= deepestLevel;
}

/**
 * Two devices can move folders into each other, or one deletes what the other moves into. Folders on such a ring, and
 * those whose parent is gone, read as roots; else their items would show nowhere.
 */
export function withStraysAsRoots(folders: Folders): Folders {
  return folders.map(folder => {
    const { parentId, ...root } = folder;
    if (!parentId) return folder;
    const above = folderPath(folders, parentId);
    return above.length === 0 || above.includes(folder.id) ? root : folder;
  });
}

/** For each category its folders, each followed by all that lies below it. */
export function buildFolderTreeRows(folders: Folders): { categoryId: string; rows: FolderRow[] }[] {
  function rowsOf(folder: LibraryFolderDef, ancestorIds: string[]): FolderRow[] {
    const children = childFolders(folders, folder.id);
    return [
      { folder, depth: ancestorIds.length, ancestorIds, hasChildren: children.length > 0 },
      ...children.flatMap(child => rowsOf(child, [...ancestorIds, folder.id])),
    ];
  }
  return [...new Set(rootFolders(folders).map(({ categoryId }) => categoryId))].map(categoryId => ({
    categoryId,
    rows: rootFoldersOf(folders, categoryId).flatMap(root => rowsOf(root, [])),
  }));
}

export const visibleFolderRows = (rows: readonly FolderRow[], expandedIds: ReadonlySet<string>) =>
  rows.filter(({ ancestorIds }) => ancestorIds.every(id => expandedIds.has(id)));
