/*
 * Two toolbar menus, for the preview's quality and its zoom, built alike: each turns its source of
 * state into menu items, marks the current one and hands them to a DropdownMenu inside a
 * ToolbarMenu. Quality lives in a store, zoom in the viewport context, so the zoom menu has to be
 * rendered under that context's provider.
 */
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { type PreviewQuality, usePreviewQualityStore } from '../../core/stores/previewQualityStore';
import { usePreviewViewport } from '../viewport/usePreviewViewport';
import { ToolbarMenu } from './ToolbarMenu';

/**
 * The Record type makes the compiler ask for an entry when a quality is added; the list of items
 * below has to be extended by hand.
 */
const QUALITIES: Record<PreviewQuality, { label: string; hint: string }> = {
  original: { label: '原画', hint: '按素材原始分辨率预览' },
  smooth: { label: '流畅', hint: '预览解码缩到 960 宽，导出不受影响' },
};

const ZOOM_PERCENTS = [25, 50, 75, 100, 150, 200];

export function PreviewQualityMenu() {
  const { quality: chosen, setQuality } = usePreviewQualityStore();
  const items = (['original', 'smooth'] as const).map(quality => ({
    key: quality,
    ...QUALITIES[quality],
    selected: quality === chosen,
    onSelect: () => setQuality({ quality }),
  }));
  return (
    <ToolbarMenu name="画质" label="预览画质" value={QUALITIES[chosen].label}>
      {popover => <DropdownMenu {...popover} items={items} startKey={chosen} aria-label="预览画质" />}
    </ToolbarMenu>
  );
}

export function PreviewZoomMenu() {
  const { isAtFit, zoomPercent, fitToScreen, setViewportPercent } = usePreviewViewport();
  // At fit the percentages stay unmarked, even if the fitted scale happens to be 50%. Otherwise
  // the match is against the rounded zoomPercent, so a scale of 0.7496 marks 75%.
  const items: MenuItem[] = [
    { key: 'fit', label: '适应', selected: isAtFit, onSelect: fitToScreen },
    { key: 'after-fit', separator: true },
    ...ZOOM_PERCENTS.map(percent => ({
      key: String(percent),
      label: `${percent}%`,
      selected: !isAtFit && percent === zoomPercent,
      onSelect: () => setViewportPercent({ percent }),
    })),
  ];
  return (
    <ToolbarMenu name="缩放" label="预览缩放" value={isAtFit ? '适应' : `${zoomPercent}%`}>
      {popover => <DropdownMenu {...popover} items={items} minWidth={112} aria-label="预览缩放" />}
    </ToolbarMenu>
  );
}
