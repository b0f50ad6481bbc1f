/*
 * Draws a content node as a card between its two connection handles. The card takes only the id
 * from React Flow and reads the node from the open document; the body then chooses between text
 * field, image, video and bare label.
 */
import { Handle, Position } from '@xyflow/react';
import { useRef } from 'react';
import { useOpenNode } from '@/canvas/model/hooks';
import { getNodePreview } from '@/canvas/model/nodePreview';
import { undoRouter } from '@/canvas/model/openHistory';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { type ContentNode, isContent } from '@/canvas/model/records';
import { LazyImage } from '@/kit/status/LazyImage';
import { updateNodeData } from '@/projects/services';
import styles from './basics.module.css';

export function NodeCard({ id }: { id: string }) {
  const node = useOpenNode(id);
  // The document may no longer hold the node, or hold one of another type; both draw nothing.
  if (!node || !isContent(node)) return null;
  return (
    <article className={styles.card}>
      <Handle type="target" position={Position.Left} />
      <NodeBody node={node} />
      <Handle type="source" position={Position.Right} />
    </article>
  );
}

function NodeBody({ node }: { node: ContentNode }) {
  const { src, kind, label } = getNodePreview(node);
  // The order decides: a text node gets its field even if it has a preview, and a video with a
  // preview image shows that image, not the player.
  if (node.data.mode === 'TEXT') return <TextBody id={node.id} text={node.data.prompt ?? ''} />;
  if (src) return <LazyImage src={src} alt={label} draggable={false} />;
  if (kind === 'video') return <video src={node.data.video} muted controls className="nodrag" />;
  return <p>{label}</p>;
}

function TextBody({ id, text }: { id: string; text: string }) {
  // A ref, since the next keystroke must see the change at once and nothing has to be drawn for
  // it.
  const isRecorded = useRef(false);
  // History is recorded before the update, so it holds the text as it was. Typing "abc" makes one
  // record and three updates; after the field is left, the next letter makes a new record.
  const write = (next: string) => {
    // What is typed without leaving the field is one step.
    if (!isRecorded.current) undoRouter.recordCanvasHistory();
    isRecorded.current = true;
    updateNodeData(id, { prompt: next });
  };
  return (
    <textarea
      className="nodrag nowheel"
      aria-label="文字"
      placeholder="写点什么…"
      readOnly={peekCanvasReadonly()}
      value={text}
      onChange={event => write(event.target.value)}
      onBlur={() => {
        isRecorded.current = false;
      }}
    />
  );
}
