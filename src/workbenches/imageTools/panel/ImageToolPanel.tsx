import type { ComponentType } from 'react';
import { shownImageOf } from '@/canvas/model/nodeContent';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { useNodeTool } from '@/canvas/nodes/tools/nodeTool';
import { useDownscaledImage } from '@/storage/media/decoding/useDownscaledImage';
import { AdjustTool } from '../adjust/AdjustTool';
import { EmotionTool } from '../emotion/EmotionTool';
import { LightingTool } from '../lighting/LightingTool';
import { MultiAngleTool } from '../multiAngle/MultiAngleTool';
import type { ToolProps } from './records';

const tools: Record<string, ComponentType<ToolProps>> = {
  adjust: AdjustTool,
  emotion: EmotionTool,
  lighting: LightingTool,
  multiAngle: MultiAngleTool,
};

const previewEdge = 1024;

/** The image tool that is open under a picture. */
export function ImageToolPanel({ node }: { node: NodeView }) {
  const tool = useNodeTool(node.id, 'imageTool')?.subject ?? '';
  const image = shownImageOf(node.data);
  const preview = useDownscaledImage(image, previewEdge)?.url;
  const Tool = tools[tool];
  // Another node, tool or picture begins with what was remembered of it.
  return (
    Tool && image && <Tool key={`${tool} ${node.id}`} nodeId={node.id} image={image} preview={preview} />
  );
}
