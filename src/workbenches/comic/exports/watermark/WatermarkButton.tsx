/*
 * Starts the removal of watermarks and shows its progress. The button first asks whether the tool
 * is there and renders nothing until the answer is yes. On the desktop it then also offers ticks
 * on the pages; in the browser a click leads to a prompt instead of a run.
 */
import { Eraser } from 'lucide-react';
import { useEffect, useState } from 'react';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { Button } from '@/kit/controls/Button';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { platformHost } from '@/platform/platformHost';
import { useComicWorkbench, useScopedComic } from '../../editor/comicState';
import { offerPageTicks, useSelectedPages } from '../../pages/selection';
import { comicParts, useComicRun } from '../../project/runs';
import { hasWatermarkTool, removeWatermarks } from './removeWatermarks';

/** 去水印 for the ticked pages, or for all. Shown only where the program that removes watermarks can run. */
export function WatermarkButton() {
  const { nodeId } = useComicWorkbench();
  const run = useComicRun(nodeId, comicParts.watermark);
  const ticks = useSelectedPages();
  // Ticked pages of other chapters don't count here.
  const ticked = useScopedComic(
    ({ pages }) => pages.filter(({ id, image }) => image && ticks.has(id)).length,
  );
  const [isThere, setThere] = useState(false);
  // Asked once after mounting. A rejected question is swallowed, which leaves the button hidden.
  useEffect(() => void hasWatermarkTool().then(setThere, () => {}), []);
  // What `offerPageTicks` returns becomes the effect's cleanup, so it is called when the button
  // unmounts.
  useEffect(() => (isThere && platformHost.kind === 'desktop' ? offerPageTicks() : undefined), [isThere]);
  // This return must stay below all hooks, since React needs them called in the same order at
  // every rendering.
  if (!isThere) return null;

  function start() {
    if (platformHost.kind === 'web') void promptDesktopOnly('去水印');
    else if (!isCanvasReadonly()) removeWatermarks(nodeId);
  }

  // A run may not have told its progress yet; the label then reads 0/0.
  const { done, total } = run?.progress ?? { done: 0, total: 0 };
  return (
    <Button
      variant="secondary"
      iconLeft={<Eraser />}
      loading={run !== undefined}
      title="不勾选则处理全部成图页"
      onClick={start}
    >
      {run ? `去水印中 ${done}/${total}` : `去水印${ticked > 0 ? `（${ticked} 页）` : ''}`}
    </Button>
  );
}
