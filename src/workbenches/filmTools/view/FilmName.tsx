import { useOpenNode } from '@/canvas/model/hooks';
import { maxNameLength } from '@/canvas/model/mentions/assetName';
import { getNodeCaption } from '@/canvas/model/nodeNames';
import { isContent } from '@/canvas/model/records';
import { toast } from '@/kit/dialogs/toast';
import { renameNode } from '@/projects/nodePatches';
import { FrameTitle } from '../../frame/FrameTitle';
import { validateRename, videoDisplayName } from '../logic/naming';

export function useFilmName(nodeId: string, videoUrl: string): string {
  const node = useOpenNode(nodeId);
  const { name, autoName, fileName, prompt } = node && isContent(node) ? node.data : {};
  return videoDisplayName([name, autoName, fileName, getNodeCaption({ prompt })], videoUrl);
}

export function FilmName({ nodeId, videoUrl }: { nodeId: string; videoUrl: string }) {
  const shown = useFilmName(nodeId, videoUrl);

  function rename(typed: string) {
    const verdict = validateRename(typed, shown);
    if ('error' in verdict) toast.warning(verdict.error);
    else if (verdict.changed) renameNode(nodeId, verdict.name);
  }
  return (
    <FrameTitle
      shown={shown}
      value={shown}
      tooltip="点击重命名"
      fieldLabel="视频名称"
      maxLength={maxNameLength}
      onRename={rename}
    />
  );
}
