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

/**
 * Every kind of node beside plain text, pictures, films and sounds. The rest of it, its card and how a new one begins, is
 * in its workbench's entry. Lists show the kinds in this order.
 */
export const nodeKinds = {
  panorama: {
    title: '720 全景',
    noun: '全景节点',
    isWorkbench: true,
    searchedAs: 'image',
    dragsWhole: true,
    fields: [],
  },
  director3d: {
    title: '3D 导演台',
    noun: '导演台节点',
    isWorkbench: true,
    dragsWhole: true,
    fields: ['directorDeskProject'],
  },
  comic: {
    title: '一键漫画',
    noun: '漫画节点',
    isWorkbench: true,
    searchedAs: 'image',
    dragsWhole: true,
    fields: ['comic', 'comicTitle', 'comicPages', 'comicPageCount', 'comicDoneCount', 'comicStatus'],
  },
  koubo: {
    title: '口播',
    noun: '口播节点',
    isWorkbench: true,
    searchedAs: 'video',
    hidesConsole: true,
    fields: [
      'koubo',
      'kouboTitle',
      'kouboStatus',
      'kouboDoneCount',
      'kouboCoverImage',
      'kouboFinalVideo',
      'kouboRunningStage',
      'kouboRunningSince',
    ],
  },
  music: {
    title: '音乐工作台',
    noun: '音乐节点',
    isWorkbench: true,
    searchedAs: 'audio',
    hidesConsole: true,
    fields: [],
  },
  layers: {
    noun: '图层节点',
    isWorkbench: false,
    searchedAs: 'image',
    fields: ['layerStack', 'layerCount', 'layersDrawn', 'layerEdit'],
  },
  comfyui: { noun: '工作流节点', isWorkbench: true, fields: [] },
} satisfies Record<string, NodeKindFacts>;

export type NodeKind = keyof typeof nodeKinds;

/** Nothing for ordinary nodes, and for kinds that only a newer version knows. */
export const nodeKindFacts = ({ nodeKind }: { nodeKind?: string }): NodeKindFacts | undefined =>
  (nodeKinds as Partial<Record<string, NodeKindFacts>>)[nodeKind ?? ''];
