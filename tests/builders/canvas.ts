import type {
  CanvasConnection,
  CanvasNode,
  CanvasNodeData,
  ContentNode,
  GroupNode,
} from '@/canvas/model/records';

type Given<Node extends CanvasNode> = Partial<Omit<Node, 'id' | 'type' | 'data' | 'position'>> & {
  at?: [x: number, y: number];
};

/** An image node of 300 × 300. `at` is its position; everything else a case needs comes in `data`. */
export function node(
  id: string,
  data: CanvasNodeData = {},
  { at: [x, y] = [0, 0], ...rest }: Given<ContentNode> = {},
): ContentNode {
  return {
    id,
    type: 'UNIVERSAL',
    position: { x, y },
    width: 300,
    height: 300,
    style: { width: 300, height: 300 },
    sourcePosition: 'right',
    targetPosition: 'left',
    ...rest,
    data: { mode: 'IMAGE', status: 'idle', ...data },
  };
}

/** What 反推 has written about a film, with the pictures that it has taken of it. */
export function reversedFilm(id: string, prompt: string, keyframeIds: readonly string[]): ContentNode {
  const references = keyframeIds.map((nodeId, at) => ({ name: `参考图${at + 1}`, nodeId }));
  const result = { version: 1, mediaKind: 'video', references, analysis: {}, options: {} };
  return node(id, { mode: 'TEXT', prompt, promptReverse: JSON.stringify(result) });
}

export function group(id: string, { at: [x, y] = [0, 0], ...rest }: Given<GroupNode> = {}): GroupNode {
  return {
    id,
    type: 'group',
    position: { x, y },
    style: { width: 400, height: 300 },
    zIndex: 0,
    ...rest,
    data: { label: id, colorIndex: 0 },
  };
}

/** `connect('a', 'b')`: a feeds b. */
export function connect(source: string, target: string): CanvasConnection {
  return { id: `c-${source}-${target}`, source, target, type: 'custom', animated: false };
}
