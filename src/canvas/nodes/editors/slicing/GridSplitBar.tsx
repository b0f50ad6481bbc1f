/*
 * Shows the actions for a picture that is cut into slices. The grid's state comes from a store by
 * node id, and the selection in it decides whether the bar names one slice and offers its actions
 * or shows just the shape of the grid. Adding, downloading and merging share one busy flag.
 */
import { Combine, Download, ImagePlus, Replace, Undo2 } from 'lucide-react';
import { useState } from 'react';
import { startReferencePick } from '@/canvas/view/modes/referencePick';
import { useSliceGrid } from '@/canvas/view/modes/sliceGridStore';
import type { NodeView } from '../../registry/records';
import { BarSeparator, BarText, FloatingBar, NodeToolbarButton } from '../../toolbar/barPieces';
import { handleAddSliceToCanvas, handleDownloadSlice, handleMerge, restoreSlices } from './sliceActions';

/**
 * Gives a button the same text as its visible label and as its name.
 */
const named = (label: string) => ({ label, name: label });

/** The bar under a sliced picture, with the actions on the selected cell and on the whole grid. */
export function GridSplitBar({ node: { id } }: { node: NodeView }) {
  const { items, config, selectedSliceId } = useSliceGrid(id);
  const [isBusy, setBusy] = useState(false);
  // Undefined when nothing is selected, or when the selected id is no longer among the items; the
  // slice actions then disappear.
  const selected = items.find(item => item.id === selectedSliceId);

  // While one of these actions runs, the buttons of all of them are disabled, so a merge can't
  // start during a download.
  const onceAtATime = (work: () => Promise<void>) => ({
    disabled: isBusy,
    onClick() {
      setBusy(true);
      // Runs after a failure as well, or the buttons would stay disabled.
      void work().finally(() => setBusy(false));
    },
  });

  return (
    <FloatingBar label="切片">
      <BarText>{selected ? `切片 ${items.indexOf(selected) + 1}` : `${config.rows}×${config.cols}`}</BarText>
      {selected && (
        <>
          <NodeToolbarButton
            icon={ImagePlus}
            {...named('添加到画布')}
            {...onceAtATime(() => handleAddSliceToCanvas(id, selected))}
          />
          <NodeToolbarButton
            icon={Download}
            {...named('下载')}
            {...onceAtATime(() => handleDownloadSlice(id, selected))}
          />
          <NodeToolbarButton
            icon={Replace}
            {...named('替换')}
            tip="用画布上的另一张图片替换这一格"
            onClick={() => startReferencePick(id, selected.id)}
          />
        </>
      )}
      <BarSeparator />
      <NodeToolbarButton icon={Undo2} {...named('还原')} tip="取消切分" onClick={() => restoreSlices(id)} />
      <NodeToolbarButton
        icon={Combine}
        {...named('合成')}
        tip="按当前排列合成一张新图片"
        {...onceAtATime(() => handleMerge(id))}
      />
    </FloatingBar>
  );
}
