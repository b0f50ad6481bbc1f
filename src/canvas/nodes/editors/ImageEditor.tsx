/*
 * Chooses the bar and the stage that fit a node's edit mode, and renders neither without an edit.
 * Both are keyed by the edit's token, so a new token remounts them with fresh local state.
 */
import type { NodeView } from '../registry/records';
import { AnnotateStage } from './drawing/AnnotateStage';
import { AnnotateToolbar } from './drawing/AnnotateToolbar';
import { useImageEdit } from './editApi';
import { RotateBar } from './rotation/RotateBar';
import { RotateStage } from './rotation/RotateStage';
import { CompressBar } from './sizing/CompressBar';
import { ResizeBar } from './sizing/ResizeBar';

const bars = {
  annotate: AnnotateToolbar,
  sketch: AnnotateToolbar,
  rotate: RotateBar,
  resize: ResizeBar,
  compress: CompressBar,
};

export function ImageEditorBar({ node }: { node: NodeView }) {
  const api = useImageEdit(node.id);
  if (!api) return null;
  const Bar = bars[api.editMode];
  return <Bar key={api.token} api={api} node={node} />;
}

export function ImageEditorStage({ node }: { node: NodeView }) {
  const api = useImageEdit(node.id);
  // Resizing and compressing have a bar but no stage. The other modes wait for the source's size,
  // from which their stage is laid out.
  if (!api?.sourceSize || api.editMode === 'resize' || api.editMode === 'compress') return null;
  const Stage = api.editMode === 'rotate' ? RotateStage : AnnotateStage;
  return <Stage key={api.token} api={api} node={node} sourceSize={api.sourceSize} />;
}
