/**
 * Turns the list of other devices into the texts shown to the user: a question before editing
 * beside someone, and a standing description. Both rest on one test of activity, an edit less than
 * five minutes old in edit mode. `now` is passed in, so the results depend on the arguments alone.
 */
export type PresenceMode = 'edit' | 'view';

/** Another device that has the project open. */
export interface PresencePeer {
  label: string;
  mode: PresenceMode;
  lastEditAt: number | null;
}

const minute = 60_000;
const activeMs = 5 * minute;

export const isActiveEditor = ({ mode, lastEditAt }: PresencePeer, now: number): boolean =>
  mode === 'edit' && typeof lastEditAt === 'number' && now - lastEditAt < activeMs;

/** The question for a user who opens what is being edited elsewhere. Nothing when nobody does. */
export function questionAbout(peers: readonly PresencePeer[], now: number) {
  const editors = peers.filter(peer => isActiveEditor(peer, now));
  const [peer] = editors;
  if (!peer) return undefined;
  const who = editors.length > 1 ? `「${peer.label}」等 ${editors.length} 台设备 ` : `「${peer.label}」`;
  // The edit time can lie ahead of `now`, which would give a negative age. It is held at 0 and
  // shown as 1 second.
  const ago = Math.max(0, now - (peer.lastEditAt ?? now));
  const elapsed =
    ago < minute ? `${Math.max(1, Math.floor(ago / 1000))} 秒` : `${Math.floor(ago / minute)} 分钟`;
  return { peer, message: `${who}${elapsed}前还在编辑。两边同时修改会产生冲突，目前不能自动合并。` };
}

export function describePresence(peers: readonly PresencePeer[], now: number) {
  const active = peers.find(peer => isActiveEditor(peer, now));
  if (active) return { peer: active, text: `「${active.label}」也在编辑此项目，同时修改会产生冲突` };
  const idle = peers.find(({ mode }) => mode === 'edit');
  if (idle) {
    const pause = idle.lastEditAt ? `（${Math.floor((now - idle.lastEditAt) / minute)} 分钟没有修改）` : '';
    return { peer: idle, text: `「${idle.label}」开着这个项目${pause}` };
  }
  // Whoever is left here only views, since both searches for edit mode found nobody. An empty list
  // gives undefined.
  const [viewer] = peers;
  return viewer && { peer: viewer, text: `「${viewer.label}」正在只读查看此项目` };
}
