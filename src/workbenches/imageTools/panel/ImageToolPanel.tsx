import { type ComponentType, type SyntheticEvent, useState } from 'react';
import { shownImageOf } from '@/canvas/model/nodeContent';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { useNodeTool } from '@/canvas/nodes/tools/nodeTool';
import { useDownscaledImage } from '@/storage/media/decoding/useDownscaledImage';
import { AdjustTool } from '../adjust/AdjustTool';
import { EmotionTool } from '../emotion/EmotionTool';
import { LightingTool } from '../lighting/LightingTool';
import { MultiAngleTool } from '../multiAngle/MultiAngleTool';
import type { ToolProps } from './records';
import { ToolCard } from './ToolCard';

const tools: Record<string, ComponentType<ToolProps>> = {
  adjust: AdjustTool,
  emotion: EmotionTool,
  lighting: LightingTool,
  multiAngle: MultiAngleTool,
};

const previewEdge = 1024;

/** The open image tool under a picture. */
export function ImageToolPanel({ node }: { node: NodeView }) {
  const tool = useNodeTool(node.id, 'imageTool')?.subject ?? '';
  const image = shownImageOf(node.data);
  const preview = useDownscaledImage(image, previewEdge)?.url;
  const [brokenPreview, setBrokenPreview] = useState<string>();
  const Tool = tools[tool];
  if (!Tool || !image) return null;
  if (preview && preview === brokenPreview)
    return (
      <ToolCard title="原图加载失败，无法预览" hint="图片可能已过期或损坏" actions={null}>
        {null}
      </ToolCard>
    );

  function noteFailure({ target }: SyntheticEvent) {
    if (target instanceof HTMLImageElement && target.src === preview) setBrokenPreview(preview);
  }
  return (
    <div onErrorCapture={noteFailure}>
      {/* The key makes each node and tool start with its own remembered settings. */}
      <Tool key={`${tool} ${node.id}`} nodeId={node.id} image={image} preview={preview} />
    </div>
  );
}
