/**
 * The rooms of the source, from the ground up. A room may import itself and the rooms that stand before it.
 * What it needs of a later room reaches it as a function handed in at start-up, or as a window event.
 */
export const rooms = [
  'common',
  'host',
  'platform',
  'kit',
  'account',
  'storage',
  'canvas/model',
  'projects',
  'models',
  'orders',
  'generation',
  'canvas/view',
  'canvas/fold',
  'canvas/nodes',
  'console',
  'library',
  'market',
  'workbenches',
  'app',
  'videoEditor',
] as const;

export type Room = (typeof rooms)[number];

/** Rooms that see less than everything before them. */
const narrowRooms: Partial<Record<Room, readonly Room[]>> = {
  host: ['common'],
  platform: ['common'],
  videoEditor: ['common', 'kit'],
};

/** Rooms of which a later one may know the types only. */
const typesOnly: Partial<Record<Room, readonly Room[]>> = {
  'canvas/model': ['storage'],
};

export function roomOf(path: string): Room | undefined {
  return rooms.find(room => path.startsWith(`${room}/`));
}

/** The workbenches that others import, in the order of the same rule. Nobody imports one that isn't here. */
const sharedWorkbenches = [
  'frame',
  'fabric',
  'three',
  'recognition',
  'clips',
  'pictureRuns',
  'layers',
  'imageTools',
  'depthVideo',
  'mediaTasks',
  'filmTools',
  'promptReverse',
  'music',
  'koubo',
  'cut',
  'chat',
];

/** Why a file of `workbenches` may not import another; nothing when it may. */
export function workbenchRefusal(from: string, to: string): string | undefined {
  const [own = '', other = ''] = [from, to].map(path => /^workbenches\/(\w+)\//.exec(path)?.[1]);
  if (!own || !other || own === other) return undefined;
  const [place, otherPlace] = [own, other].map(name => sharedWorkbenches.indexOf(name)) as [number, number];
  if (otherPlace >= 0 && (place < 0 || otherPlace < place)) return undefined;
  return `\`${own}\` may not import \`${other}\`: move what both need into one that stands before them (scripts/rooms.ts)`;
}

/** Why `from` may not import `to`, with the way that is open to it; nothing when it may. */
export function refusal(from: Room, to: Room, isTypeImport: boolean): string | undefined {
  if (from === to) return undefined;
  const seen = narrowRooms[from] ?? rooms.slice(0, rooms.indexOf(from)).filter(room => room !== 'host');
  if (!seen.includes(to)) {
    const way =
      from === 'host' || to === 'host'
        ? 'the host and the pages share only `common`, and talk over the bridge'
        : 'take it as a function handed in at start-up, or send a window event';
    return `\`${from}\` may not import \`${to}\`: ${way}`;
  }
  if (typesOnly[from]?.includes(to) && !isTypeImport) {
    return `\`${from}\` may import only types of \`${to}\`: take the value as an argument`;
  }
  return undefined;
}

/** Files that no other imports. */
export const startsByItself: readonly string[] = [
  'app/main.tsx',
  'host/main.ts',
  'host/update/launcher.ts',
  'kit/gallery/main.tsx',
  'videoEditor/page/main.tsx',
];

/** For others than the studio itself: tests stop its clock, and an installation adds its headers. */
export const calledFromOutside: readonly string[] = ['replacePause', 'setHeaderHook'];
