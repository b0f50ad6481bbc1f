import { registerNodeKind } from '@/canvas/model/nodeKinds';

declare module '@/canvas/model/nodeKinds' {
  interface NodeKinds {
    music: unknown;
  }
}

registerNodeKind('music', {
  title: '音乐工作台',
  noun: '音乐节点',
  isWorkbench: true,
  searchedAs: 'audio',
  hidesConsole: true,
  fields: [],
});
