import { WrapText } from 'lucide-react';
import { create } from 'zustand';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { IconButton } from '@/kit/controls/IconButton';

type FoldStripLayout = 'row' | 'wrap';

/** One layout holds for all strips and grids. */
export const useStripLayout = create<FoldStripLayout>(() =>
  readSetting(settingsKeys.foldStripLayout) === 'wrap' ? 'wrap' : 'row',
);

export function FoldStripLayoutToggle() {
  const isWrapped = useStripLayout() === 'wrap';
  function toggle() {
    const layout = isWrapped ? 'row' : 'wrap';
    useStripLayout.setState(layout, true);
    writeSetting(settingsKeys.foldStripLayout, layout);
  }
  return (
    <IconButton
      size="sm"
      label="换行显示"
      title={isWrapped ? '改为单行滚动' : '改为自动换行'}
      active={isWrapped}
      aria-pressed={isWrapped}
      onClick={toggle}
    >
      <WrapText />
    </IconButton>
  );
}
