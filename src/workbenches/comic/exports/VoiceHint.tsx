import { useState } from 'react';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { useComic, useComicWorkbench } from '../editor/comicState';
import { changeVoiceover } from '../editor/projectEdits';

/** Tells once, before the first voice-over of a comic, that each role can have a voice of its own. */
export function VoiceHint() {
  const { nodeId, goTo } = useComicWorkbench();
  const isSeen = useComic(({ settings }) => settings.voiceover?.voiceHintSeen === true);
  const hasPages = useComic(({ pages }) => pages.length > 0);
  const [isReadonly] = useState(peekCanvasReadonly);
  if (isSeen || !hasPages || isReadonly) return null;

  const enter = () => changeVoiceover(nodeId, { voiceHintSeen: true });
  return (
    <Modal
      open
      scrimClosable
      width={460}
      title="给角色配个专属音色？"
      onClose={enter}
      footer={
        <>
          <Button variant="secondary" onClick={enter}>
            直接进入
          </Button>
          <Button
            onClick={() => {
              enter();
              goTo('pages');
            }}
          >
            去设置音色
          </Button>
        </>
      }
    >
      可以在「角色设定」里为每个角色和旁白单独选择配音音色；不设置则统一使用设置里的默认音色。此提示每个项目只出现一次。
    </Modal>
  );
}
