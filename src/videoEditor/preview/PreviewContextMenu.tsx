import type { MenuItem } from '@/kit/overlays/MenuList';
import { PointerMenu, type PointerMenuProps } from '@/kit/overlays/PointerMenu';
import { useEditor } from '../core/hooks/useEditor';
import { toast } from '../ui/toast';
import type { Fullscreen } from '../ui/useFullscreen';
import type { PreviewOverlays } from './overlays/records';
import { usePreviewViewport } from './viewport/usePreviewViewport';

interface PreviewContextMenuProps extends Pick<PointerMenuProps, 'at' | 'onClose'> {
  fullscreen: Fullscreen;
  overlays: PreviewOverlays;
}

/** The desktop's window has no place for the browser's own list of downloads. */
async function toastOutcome(
  done: string,
  failure: string,
  work: Promise<{ success: boolean; error?: string }>,
) {
  const { success, error } = await work;
  if (success) toast.success(done);
  else toast.error(failure, { description: error || '请重试' });
}

export function PreviewContextMenu({ fullscreen, overlays, ...menu }: PreviewContextMenuProps) {
  const { renderer } = useEditor();
  const { fitToScreen } = usePreviewViewport();
  const switches = overlays.overlayControls.map(({ id, label, isVisible }) => ({
    key: `overlay:${id}`,
    label,
    isOn: isVisible,
    onSelect: () => overlays.onOverlayVisibilityChange({ overlayId: id, isVisible: !isVisible }),
  }));
  const items: MenuItem[] = [
    { key: 'fit', label: '适应屏幕', onSelect: fitToScreen },
    { key: 'after-view', separator: true },
    {
      key: 'fullscreen',
      label: fullscreen.isFullscreen ? '退出全屏' : '全屏',
      onSelect: fullscreen.toggleFullscreen,
    },
    {
      key: 'save',
      label: '保存快照',
      onSelect: () => toastOutcome('快照已下载', '保存快照失败', renderer.saveSnapshot()),
    },
    {
      key: 'copy',
      label: '复制快照',
      onSelect: () => toastOutcome('快照已复制', '复制快照失败', renderer.copySnapshot()),
    },
    ...(switches.length > 0 ? [{ key: 'before-overlays', separator: true }, ...switches] : []),
  ];
  return <PointerMenu {...menu} aria-label="预览" items={items} />;
}
