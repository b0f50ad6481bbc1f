/** The reference: the node-graph kit with culling, sizes and handles given, and the plainest node that shows a medium. */
import {
  type Edge,
  Handle,
  type Node,
  type NodeProps,
  Position,
  ReactFlow,
  useEdgesState,
  useNodesState,
  useReactFlow,
} from '@xyflow/react';
import '@xyflow/react/dist/style.css';
import { memo } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import type { CanvasConnection, CanvasViewport, ContentNode } from '@/canvas/model/records';

export interface BareKit {
  load(project: { nodes: ContentNode[]; connections: CanvasConnection[] }): void;
  open(viewport: CanvasViewport): void;
  close(): void;
  setViewport(viewport: CanvasViewport): void;
  select(ids: string[]): void;
}

declare global {
  var bareKit: BareKit;
}

type Card = Node<{ picture?: string; text?: string }>;

const size = { width: 300, height: 300 };

const nodeTypes = {
  card: memo(({ data }: NodeProps<Card>) => (
    <div style={{ ...size, background: '#ddd' }}>
      <Handle type="target" position={Position.Left} />
      {data.picture ? <img src={data.picture} alt="" draggable={false} {...size} /> : data.text}
      <Handle type="source" position={Position.Right} />
    </div>
  )),
};

function toCard({ id, position, data }: ContentNode): Card {
  return {
    id,
    position,
    type: 'card',
    ...size,
    measured: size,
    data: { picture: data.image && `${id.slice(1)}.png`, text: data.prompt },
    handles: [
      { type: 'target', position: Position.Left, x: 0, y: 150 },
      { type: 'source', position: Position.Right, x: 300, y: 150 },
    ],
  };
}

let project: Parameters<BareKit['load']>[0];
let root: Root;

function Remote() {
  bareKit.setViewport = useReactFlow().setViewport;
  return null;
}

function Canvas({ cards, lines, viewport }: { cards: Card[]; lines: Edge[]; viewport: CanvasViewport }) {
  const [nodes, setNodes, onNodesChange] = useNodesState(cards);
  const [edges, , onEdgesChange] = useEdgesState(lines);
  bareKit.select = ids => setNodes(all => all.map(node => ({ ...node, selected: ids.includes(node.id) })));
  return (
    <ReactFlow
      nodes={nodes}
      edges={edges}
      nodeTypes={nodeTypes}
      onNodesChange={onNodesChange}
      onEdgesChange={onEdgesChange}
      defaultViewport={viewport}
      minZoom={0.01}
      onlyRenderVisibleElements
      panOnScroll
      panOnScrollSpeed={1}
    >
      <Remote />
    </ReactFlow>
  );
}

globalThis.bareKit = {
  load(given) {
    project = given;
  },
  open(viewport) {
    root = createRoot(document.getElementById('root') as HTMLElement);
    const lines = project.connections.map(({ id, source, target }) => ({ id, source, target }));
    root.render(<Canvas cards={project.nodes.map(toCard)} lines={lines} viewport={viewport} />);
  },
  close: () => root.unmount(),
  setViewport() {},
  select() {},
};
