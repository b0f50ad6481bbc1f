import { openDocument } from '@/canvas/model/openDocument';
import type { WindowEvents } from '@/common/windowEvents';
import { collectCanvasMediaChoices } from '@/library/picking/choices';
import type { OverlayProps } from '../../frame/records';
import type { AudioConcatClip } from '../../mediaTasks/records';
import { joinAudio } from '../../mediaTasks/tasks/start';
import { AudioConcat, clipFromCanvas } from './AudioConcat';

/** Joins the sound of a node, which comes first, with others. */
export function AudioConcatHost({
  request: { nodeId: sourceNodeId },
  onClose,
}: OverlayProps<WindowEvents['audio-concat-open']>) {
  const node = openDocument.node(sourceNodeId);
  const own = collectCanvasMediaChoices(node ? [node] : [], 'audio').map(clipFromCanvas);
  function submit(clips: AudioConcatClip[]) {
    // A busy node refuses, and the list would be lost.
    if (joinAudio({ sourceNodeId, clips })) onClose();
  }
  return (
    <AudioConcat
      open
      initialClips={own}
      getCanvasNodes={() => openDocument.nodes}
      onClose={onClose}
      onSubmit={submit}
    />
  );
}
