import { AudioLines, Square } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { useComicWorkbench } from '../../editor/comicState';
import type { ComicPage } from '../../records';
import { VoicesPrice } from './VoicesPrice';
import { toggleVoiceBatch, useVoiceBatch, type VoiceBatch } from './voiceBatch';

function looksOf(batch: VoiceBatch | undefined, open: number) {
  if (!batch) {
    return open > 0
      ? { label: `全部生成配音（${open} 页）`, hint: `串行生成 ${open} 页：还没有配音，或台词、音色已改` }
      : { label: '全部配音已生成', hint: '所有页面均已有配音' };
  }
  const { pageIds, finished, isSpeaking, isStopping } = batch;
  if (isStopping) {
    const hint = '已停止排队：等当前页配音跑完后终止（在途页结果保留）';
    return { label: '配音停止中…', hint, isHeld: true };
  }
  const speaking = isSpeaking ? 1 : 0;
  const waiting = Math.max(0, pageIds.length - finished - speaking);
  if (waiting > 0) {
    const hint = '立刻停止排队；正在配音的页照常跑完并保留结果';
    return { label: `停止配音排队（队列 ${waiting} 页）`, hint };
  }
  const hint = '当前页配音跑完自动保存；返回画布也不会中断';
  return { label: `配音生成中…（${speaking} 页在途）`, hint, isHeld: true };
}

/** The button that speaks the `open` pages, whose sound is missing or outdated, and stops such a batch. */
export function VoiceBatchButton({ open }: { open: readonly ComicPage[] }) {
  const { nodeId } = useComicWorkbench();
  const batch = useVoiceBatch(nodeId);
  const { label, hint, isHeld } = looksOf(batch, open.length);
  return (
    <>
      <Tooltip key={batch ? 'stop' : 'start'} content={hint}>
        <Button
          generates
          variant={batch ? 'rec' : open.length > 0 ? 'primary' : 'secondary'}
          iconLeft={batch && !isHeld ? <Square /> : <AudioLines />}
          disabled={isHeld}
          onClick={() => void toggleVoiceBatch(nodeId)}
        >
          {label}
        </Button>
      </Tooltip>
      {open.length > 0 && !batch && <VoicesPrice pages={open} />}
    </>
  );
}
