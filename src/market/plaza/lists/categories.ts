export interface CategoryRecord {
  id: string;
  name: string;
  parentId: string | null;
}

/** The categories from the root down to one. A list that runs in a circle ends where it began. */
export function categoryPath(categories: readonly CategoryRecord[], id: string | null): CategoryRecord[] {
  const path: CategoryRecord[] = [];
  let next = categories.find(category => category.id === id);
  while (next && !path.includes(next)) {
    path.unshift(next);
    const { parentId } = next;
    next = categories.find(category => category.id === parentId);
  }
  return path;
}

export const categoryRecords = (
  list: readonly { id: number; name: string; parent_id?: number | null }[],
): CategoryRecord[] =>
  list.map(({ id, name, parent_id: parent }) => ({
    id: String(id),
    name,
    parentId: parent == null ? null : String(parent),
  }));
