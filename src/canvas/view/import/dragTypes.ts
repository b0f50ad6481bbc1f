/** What the studio's own drags carry. */
export const dragTypes = {
  /** A new node; its data go as JSON under `nodeData`. */
  node: 'application/reactflow',
  nodeData: 'application/json',
  /** The id of a group of the toolbox. */
  toolbox: 'application/x-orvex-toolbox',
  /** A reference that is moved inside the console. */
  referenceThumbnail: 'application/x-orvex-ref-thumbnail',
} as const;
