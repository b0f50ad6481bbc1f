import { registerNodeKind } from '@/canvas/model/nodeKinds';

declare module '@/canvas/model/nodeKinds' {
  interface NodeKinds {
    director3d: unknown;
  }
}

registerNodeKind('director3d', {
  title: '3D 导演台',
  noun: '导演台节点',
  isWorkbench: true,
  connectInstead: '本身没有画面，请先把截图发送到画布，再连接那张截图',
  dragsWhole: true,
  fields: ['directorDeskProject'],
});
