/*
 * Holds the list of guides and turns the active one into an overlay for the preview. The menu
 * takes pictures, labels and options from the list, while buildGuideOverlay wraps the drawing of
 * the active guide in a single instance mounted on the scene.
 */
import { Grid3x3, Smartphone } from 'lucide-react';
import type { PreviewOverlaySpec } from '../overlays/records';
import { usePreviewSettingsStore } from '../previewSettingsStore';
import { FeedZones } from './FeedZones';
import { GridGuideOptions } from './GridGuideOptions';
import { GridLines } from './GridLines';
import type { GuideId, PreviewGuide } from './records';

/**
 * A component of its own, because a hook can't run in the plain renderOverlay function. A changed
 * count redraws the lines from here.
 */
function CompositionGrid() {
  const gridConfig = usePreviewSettingsStore(state => state.gridConfig);
  return <GridLines {...gridConfig} color="rgb(255 255 255 / 0.35)" />;
}

const renderPlatformIcon = () => <Smartphone size={16} aria-hidden />;
const platform = {
  renderPreview: renderPlatformIcon,
  renderTriggerIcon: renderPlatformIcon,
  // An entry with a drawing of its own must name it after the spread, as the TikTok one does, or
  // this one would win.
  renderOverlay: () => null,
};

export const PLATFORM_GUIDES: readonly PreviewGuide[] = [
  {
    id: 'grid',
    label: '网格',
    renderPreview: () => (
      <span className="cx-fill">
        <GridLines rows={3} cols={4} color="rgb(var(--text-1-rgb) / 0.15)" />
      </span>
    ),
    renderTriggerIcon: () => <Grid3x3 size={16} aria-hidden />,
    renderOverlay: () => <CompositionGrid />,
    renderOptions: () => <GridGuideOptions />,
  },
  { ...platform, id: 'tiktok', label: 'TikTok', renderOverlay: scene => <FeedZones {...scene} /> },
  { ...platform, id: 'ig-reels', label: 'Reels' },
  { ...platform, id: 'yt-shorts', label: 'Shorts' },
  { ...platform, id: 'spotlight', label: 'Spotlight' },
];

export const findGuide = (id: GuideId | null) => PLATFORM_GUIDES.find(guide => guide.id === id);

export function buildGuideOverlay(activeGuide: GuideId | null): PreviewOverlaySpec {
  const guide = findGuide(activeGuide);
  // Without a guide the result is still a spec, so the caller can flatten its lists unchecked.
  if (!guide) return { definitions: [], instances: [] };
  return {
    definitions: [],
    instances: [
      {
        id: `guide-${guide.id}`,
        mount: { kind: 'scene' },
        plane: 'under-interaction',
        pointerEvents: 'none',
        render: ({ sceneWidth, sceneHeight }) =>
          guide.renderOverlay({ width: sceneWidth, height: sceneHeight }),
      },
    ],
  };
}
