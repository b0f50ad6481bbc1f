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
  dragsWhole: true,
  fields: ['directorDeskProject'],
});
