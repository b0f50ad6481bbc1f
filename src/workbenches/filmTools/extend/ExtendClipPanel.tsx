import type { NodeView } from '@/canvas/nodes/registry/records';
import { closeNodeTool, nodeToolOn, nodeToolStore } from '@/canvas/nodes/tools/nodeTool';
import { addExtendLauncher } from '@/canvas/view/results/nodeRequests';
import { VideoExtendClipPicker } from './VideoExtendClipPicker';

/** The panel under the node whose film is to go on, or under the deck that shows the film. */
export function ExtendClipPanel(_: { node: NodeView }) {
  const tool = nodeToolStore(state => state.tool);
  if (!tool?.subject) return null;
  const film = { nodeId: tool.nodeId, videoUrl: tool.subject };
  return (
    <VideoExtendClipPicker
      key={`${film.nodeId} ${film.videoUrl}`}
      {...film}
      onConfirm={clip => {
        // Cutting takes a while: the user may have thought better of it.
        if (!nodeToolOn(film.nodeId, 'extendClip')) return;
        closeNodeTool();
        addExtendLauncher({ ...film, ...clip });
      }}
    />
  );
}
