/*
 * Shows the open production's name and writes a new one to its node. The name shown may be a
 * substitute, while the field edits only the stored title.
 */
import { FrameTitle } from '@/workbenches/frame/FrameTitle';
import { kouboTitle, untitledKoubo } from '../model/state';
import { patchKoubo, useKoubo, useKouboNode } from './kouboState';

export function KouboTitle() {
  const nodeId = useKouboNode();
  const shown = useKoubo(kouboTitle) || untitledKoubo;
  const own = useKoubo(({ title }) => title);

  function rename(typed: string) {
    const title = typed.trim();
    // Undefined means no change, so typing only extra spaces around the old title writes nothing.
    patchKoubo(nodeId, state => (state.title === title ? undefined : { title }));
  }

  return (
    <FrameTitle
      shown={shown}
      value={own}
      tooltip="点击重命名项目"
      label={`项目名：${shown}，点击重命名`}
      fieldLabel="项目名"
      placeholder="为该口播项目命名"
      onRename={rename}
    />
  );
}
