interface NodeKindFacts {
  /** The name of such a node until the user gives one. It isn't stored, or the node's results would inherit it. */
  title?: string;
  /** The name of such a node in a version of the studio that lacks its workbench. */
  noun: string;
  /** The node's body is a workbench: there is nothing to generate from the node itself. */
  isWorkbench: boolean;
  /** What to connect instead of the node, which never has a medium itself. */
  connectInstead?: string;
  /** The search lists the node under the kind of medium that it makes. */
  searchedAs?: 'image' | 'video' | 'audio';
  /** The node can be dragged by its whole body. */
  dragsWhole?: boolean;
  /** The node's results are not on the node itself, so the console would only be in its way. */
  hidesConsole?: boolean;
  /**
   * The fields of node data that hold the kind's record, with all that is derived from it. Packages, the cloud and
   * copies find the media and the node ids in them, and the canvas's undo leaves them alone: such records have a
   * history of their own, if any.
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

/** The facts of a node's kind. Ordinary nodes have none, and neither have kinds that only a newer version knows. */
export const nodeKindFacts = ({ nodeKind = '' }: { nodeKind?: string }): NodeKindFacts | undefined =>
  kinds.get(nodeKind);
