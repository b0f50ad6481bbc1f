import { addToCanvas } from '@/canvas/model/commands/addNodes';
import { createNewConnectionId, createNewNodeId } from '@/canvas/model/commands/ids';
import { boundsOfBlock, expandWithGroupMembers, placePastedNodes } from '@/canvas/model/copies/clipboard';
import { describeLeftBehind } from '@/canvas/model/copies/leftBehind';
import { nameCopies } from '@/canvas/model/copies/nameCopies';
import { remapPastedNodes } from '@/canvas/model/copies/remapPastedNodes';
import { type Box, nodeAbsoluteBox } from '@/canvas/model/geometry';
import { readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { openDocument } from '@/canvas/model/openDocument';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { placeInView, revealRect } from '@/canvas/model/placement/placeInView';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import {
  type CanvasConnection,
  type CanvasNode,
  isContent,
  isGroup,
  type Point,
} from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { onCopiedElsewhere, outdateClipboards } from '@/kit/writeClipboard';
import { joinMediaReferences } from '@/projects/collection/mediaReferences';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { migrateNodesAcrossProjects } from '@/projects/packages/migrateNodes';
import { followFiles } from '@/projects/packages/nodeMedia';
import { assetManager } from '@/storage/services';
import { pastePoint } from '../../import/importPlaces';

interface NodeClipboard {
  nodes: CanvasNode[];
  /** The whole canvas at that time: it tells where a member stood, also once its group has moved or gone. */
  origin: CanvasNode[];
  connections: CanvasConnection[];
  /** The copied nodes, and all their copies since. */
  alikeIds: string[];
  sourceProjectId: string | undefined;
  /** What the text nodes say, for other programs and for prompts. */
  words: string;
  leftBehind: string;
}

/** Lives in the page only, through every project that is opened. */
let clipboard: NodeClipboard | undefined;
let mayBeOutdated = false;
// The copied nodes need their media even if their project is deleted before they are pasted.
joinMediaReferences(() => clipboard?.nodes);

onCopiedElsewhere(() => {
  clipboard = undefined;
});

/** The system's clipboard may hold something newer from now on. */
export function noteExternalCopy(): void {
  mayBeOutdated = true;
}

export const hasCopiedNodes = () => clipboard !== undefined;

/** The words on the system's clipboard, unless they only stand for the copied nodes. */
export function foreignWords(text: string): string {
  const words = text.replaceAll('\r\n', '\n').trim();
  return words === clipboard?.words ? '' : words;
}

export const resolvePasteSource = () => (clipboard && !mayBeOutdated ? 'node' : 'external');

const wordsOf = (nodes: readonly CanvasNode[]) =>
  nodes
    .flatMap(node => (isContent(node) && node.data.mode === 'TEXT' ? (node.data.prompt ?? '') : []))
    .map(prompt => readablePromptText(prompt).replaceAll('\r\n', '\n').trim())
    .filter(Boolean)
    .join('\n\n');

export function handleCopy(): void {
  const { nodes: origin, connections, selectedNodeIds } = openDocument;
  const { nodes, ids } = expandWithGroupMembers(selectedNodeIds, origin);
  if (nodes.length === 0) return;
  const words = wordsOf(nodes);
  const leftBehind = describeLeftBehind(ids, '复制');
  const sourceProjectId = currentProject()?.id;
  clipboard = { nodes, connections, origin, alikeIds: ids, sourceProjectId, words, leftBehind };
  mayBeOutdated = false;
  // If the system's clipboard still holds nothing after a look at another window, these nodes are the latest copy.
  outdateClipboards(words);
  // These events also count while the home shows: the user may copy something elsewhere on the way to another project.
  for (const event of ['blur', 'copy', 'cut']) window.addEventListener(event, noteExternalCopy);
}

let isBringingMedia = false;
const sayThatMediaCome = () => toast.info('正在复制素材，马上就好');

async function bringMedia(nodes: CanvasNode[]): Promise<CanvasNode[]> {
  isBringingMedia = true;
  // Hundreds of pictures take a while, and nothing shows before all are there.
  const timer = setTimeout(sayThatMediaCome, 1000);
  const brought = await migrateNodesAcrossProjects(nodes, assetManager).catch(() => nodes);
  clearTimeout(timer);
  isBringingMedia = false;
  return brought;
}

/**
 * At the pointer. It is mostly still on the name of the group that was copied: a copy that would lie on its original,
 * or on an earlier copy, goes beside that, since nobody could tell their members apart.
 */
function placeOfCopies(block: Box, alikeIds: readonly string[]): Point {
  const point = pastePoint(block);
  const { nodes } = openDocument;
  const covered = alikeIds
    .flatMap(id => openDocument.node(id) ?? [])
    .find(node => isGroup(node) && overlaps(nodeAbsoluteBox(node, nodes), { ...block, ...point }));
  return covered ? placeInView({ block, anchorId: covered.id }) : point;
}

/** Puts new copies on the canvas, their top-left corner at the point. Nodes of another project bring their media along. */
export async function handlePaste(point?: Point): Promise<void> {
  if (!clipboard || isCanvasReadonly()) return;
  // A user who presses again while media are copied doesn't want the nodes twice.
  if (isBringingMedia) return sayThatMediaCome();
  const projectId = currentProject()?.id;
  const isSameProject = clipboard.sourceProjectId === projectId;
  const copies = remapPastedNodes(
    clipboard.nodes,
    clipboard.connections,
    clipboard.origin,
    createNewNodeId,
    createNewConnectionId,
    { isSameProject },
  );
  const { connections } = copies;
  const { leftBehind, alikeIds } = clipboard;
  const nodes = nameCopies(copies, clipboard.nodes, openDocument.nodes);
  const placed = placePastedNodes(nodes, point ?? placeOfCopies(boundsOfBlock(nodes), alikeIds));
  const ready = isSameProject ? placed : await bringMedia(followFiles(placed, clipboard.origin));
  if (leftOriginProject(projectId)) return;
  if (!addToCanvas({ nodes: ready, connections, select: true })) return;
  alikeIds.push(...ready.map(({ id }) => id));
  revealRect(boundsOfBlock(ready));
  if (!leftBehind) return;
  const wayOut = isSameProject ? '，「创建副本」会保留引用' : '';
  toast.info(leftBehind + wayOut, { duration: 6000 });
}
