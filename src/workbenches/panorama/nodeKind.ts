/*
 * Makes 'panorama' a node kind both for the compiler, by declaration merging, and at run time.
 */
import { registerNodeKind } from '@/canvas/model/nodeKinds';

declare module '@/canvas/model/nodeKinds' {
  interface NodeKinds {
    panorama: unknown;
  }
}

registerNodeKind('panorama', {
  title: '720 全景',
  noun: '全景节点',
  isWorkbench: true,
  searchedAs: 'image',
  dragsWhole: true,
  fields: [],
});
