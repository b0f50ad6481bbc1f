import { registerNodeKind } from '@/canvas/model/nodeKinds';

declare module '@/canvas/model/nodeKinds' {
  interface NodeKinds {
    layers: unknown;
  }
}

registerNodeKind('layers', {
  noun: '图层节点',
  isWorkbench: false,
  searchedAs: 'image',
  fields: ['layerStack', 'layerCount', 'layersDrawn', 'layerEdit'],
});
