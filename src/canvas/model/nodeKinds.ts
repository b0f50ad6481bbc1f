interface NodeKindFacts {
  /** What such a node is called until the user names it. It isn't stored, or its results would inherit it. */
  title?: string;
  /** What a version of the studio calls it that lacks its workbench. */
  noun: string;
  /** Its body is a workbench: there is nothing to generate from the node itself. */
  isWorkbench: boolean;
  /** It is looked for under what it makes. */
  searchedAs?: 'image' | 'video' | 'audio';
  /** It can be dragged by its whole body. */
  dragsWhole?: boolean;
  /** What it makes isn't on the node itself, so over it the console would only be in the way. */
  hidesConsole?: boolean;
  /**
   * Its record in node data, with all that is derived from it. Packages, the cloud and copies find the media and the node
   * ids in them, and the canvas's undo leaves them alone: they have a history of their own, if any.
   */
  fields: readonly string[];
}

/** Every kind of node beside plain text, pictures, films and sounds. Workbenches add theirs in a `nodeKind.ts`. */
export interface NodeKinds {
  comfyui: unknown;
}

export type NodeKind = keyof NodeKinds;

const kinds = new Map<string, NodeKindFacts>();

/** The fields of all kinds. */
export const nodeKindFields: string[] = [];

export function registerNodeKind(kind: NodeKind, facts: NodeKindFacts): void {
  kinds.set(kind, facts);
  nodeKindFields.push(...facts.fields);
}

// Comes with projects of other versions, and has no workbench here.
registerNodeKind('comfyui', { noun: '工作流节点', isWorkbench: true, fields: [] });

/** Nothing for ordinary nodes, and for kinds that only a newer version knows. */
export const nodeKindFacts = ({ nodeKind = '' }: { nodeKind?: string }): NodeKindFacts | undefined =>
  kinds.get(nodeKind);
