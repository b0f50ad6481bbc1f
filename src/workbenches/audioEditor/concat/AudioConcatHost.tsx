import { openDocument } from '@/canvas/model/openDocument';
import type { WindowEvents } from '@/common/windowEvents';
import { collectCanvasMediaChoices } from '@/library/picking/choices';
import { useChosenClips } from '../../clips/chosenClips';
import type { OverlayProps } from '../../frame/records';
import type { AudioConcatClip } from '../../mediaTasks/records';
import { joinAudio } from '../../mediaTasks/tasks/start';
import { AudioConcat, clipFromCanvas } from './AudioConcat';

/** The dialog that joins a node's sound, which comes first, with others. */
export function AudioConcatHost({
  request: { nodeId: sourceNodeId },
  onClose,
}: OverlayProps<WindowEvents['audio-concat-open']>) {
  const node = openDocument.node(sourceNodeId);
  const own = collectCanvasMediaChoices(node ? [node] : [], 'audio').map(clipFromCanvas);
  const [clips, setClips] = useChosenClips(sourceNodeId, own[0]?.url, own);
  function submit(clips: AudioConcatClip[]) {
    // The dialog stays open if the node is busy, or the list would be lost.
    if (joinAudio({ sourceNodeId, clips })) onClose();
  }
  return (
    <AudioConcat
      open
      clips={clips}
      setClips={setClips}
      getCanvasNodes={() => openDocument.nodes}
      onClose={onClose}
      onSubmit={submit}
    />
  );
}
