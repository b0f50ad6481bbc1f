/*
 * Makes the comic known as a node kind, to the type checker by augmentation and to the canvas by
 * registering on import.
 */
import { registerNodeKind } from '@/canvas/model/nodeKinds';

declare module '@/canvas/model/nodeKinds' {
  interface NodeKinds {
    comic: unknown;
  }
}

registerNodeKind('comic', {
  title: '一键漫画',
  noun: '漫画节点',
  isWorkbench: true,
  searchedAs: 'image',
  dragsWhole: true,
  fields: ['comic', 'comicTitle', 'comicPages', 'comicPageCount', 'comicDoneCount', 'comicStatus'],
});
