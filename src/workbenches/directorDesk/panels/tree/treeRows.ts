import { containsQuery } from '@/common/texts';
import { type DirectorCamera, type DirectorObject, isPrimitive } from '../../records';

export type RowIcon = 'camera' | 'crowd' | 'geometry' | 'model' | 'character';

/** A row of the tree. */
export interface ObjectTreeRow {
  id: string;
  name: string;
  icon: RowIcon;
  /** The row's objects in the order in which they are shown. */
  objectIds: string[];
  /** The crowd, in the row of a whole crowd. */
  crowdId?: string;
  /** The object, in the row of a single one. */
  object?: DirectorObject;
  /** Whether the row belongs below that of its crowd. */
  isMember?: boolean;
}

export interface TreeSection {
  key: string;
  heading: string;
  rows: ObjectTreeRow[];
}

const headings = {
  characters: '角色',
  crowd: '群众',
  geometry: '几何体',
  'my-models': '我的模型',
  cameras: '摄像机',
};

type SectionKey = keyof typeof headings;

const icons: Record<SectionKey, RowIcon> = {
  characters: 'character',
  crowd: 'character',
  geometry: 'geometry',
  'my-models': 'model',
  cameras: 'camera',
};

function sectionOf(object: DirectorObject): SectionKey {
  if (object.kind === 'character') return object.crowdId ? 'crowd' : 'characters';
  if (object.kind === 'camera') return 'cameras';
  return isPrimitive(object) ? 'geometry' : 'my-models';
}

interface TreeView {
  query: string;
  expandedCrowds: readonly string[];
}

/**
 * Arranges the scene's objects in sections. Members of a crowd have rows of their own while the crowd is expanded, or
 * when the search finds only them.
 */
export function buildObjectTree(
  objects: readonly DirectorObject[],
  cameras: readonly DirectorCamera[],
  { query, expandedCrowds }: TreeView,
): TreeSection[] {
  const isFound = (name: string) => containsQuery([name], query);
  const rows = Object.fromEntries(Object.keys(headings).map(key => [key, []])) as unknown as Record<
    SectionKey,
    ObjectTreeRow[]
  >;
  const rowOf = (object: DirectorObject): ObjectTreeRow => ({
    id: object.id,
    name: cameras.find(({ id }) => id === object.linkedCameraId)?.name ?? object.name,
    icon: icons[sectionOf(object)],
    objectIds: [object.id],
    object,
  });

  const crowds = new Map<string, DirectorObject[]>();
  for (const object of objects) {
    const section = sectionOf(object);
    if (section === 'crowd' && object.crowdId)
      crowds.set(object.crowdId, [...(crowds.get(object.crowdId) ?? []), object]);
    else {
      const row = rowOf(object);
      if (isFound(row.name)) rows[section].push(row);
    }
  }
  for (const [crowdId, members] of crowds) {
    const name = members[0]?.crowdLabel ?? '群众';
    const found = isFound(name) ? members : members.filter(member => isFound(member.name));
    if (found.length === 0) continue;
    const objectIds = members.map(({ id }) => id);
    rows.crowd.push({ id: crowdId, crowdId, name, icon: 'crowd', objectIds });
    if (expandedCrowds.includes(crowdId) || found.length < members.length)
      rows.crowd.push(...found.map(member => ({ ...rowOf(member), isMember: true })));
  }
  return Object.entries(headings).map(([key, heading]) => ({ key, heading, rows: rows[key as SectionKey] }));
}
