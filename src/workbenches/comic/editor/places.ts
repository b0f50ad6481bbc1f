import type { ComponentType } from 'react';
import { latePart } from '@/kit/late/latePart';
import type { ComicPage } from '../records';

/**
 * The places that the workbench's rooms fill with components. An empty place shows nothing, and so does a step without
 * any. Give a `latePart`, or a small component.
 */
export const comicPlaces: {
  /** Tools at the end of the bar, visible in all steps. */
  barTools: readonly ComponentType[];
  /** The whole step 创作设置. */
  setup?: ComponentType;
  /** The step 分镜生图: the pages, and the panels beside them. */
  pages?: ComponentType;
  cast?: ComponentType;
  /** Tools above the pages, beside the button that draws them all. */
  pagesTools: readonly ComponentType[];
  /** Tools in each page's row of buttons, and below that row. */
  pageTools: readonly ComponentType<{ page: ComicPage }>[];
  pageVoice?: ComponentType<{ page: ComicPage }>;
  /** The panels of the step 配音导出, side by side. */
  output: readonly ComponentType[];
} = {
  barTools: [
    latePart(async () => (await import('../story/settings/SettingsButton')).SettingsButton),
    latePart(async () => (await import('../pages/TutorialButton')).ComicTutorialButton),
    latePart(async () => (await import('../pages/cover/CoverButton')).CoverButton),
    latePart(async () => (await import('../exports/logs/LogButton')).LogButton),
    latePart(async () => (await import('../exports/library/AssetLibraryButton')).AssetLibraryButton),
    latePart(async () => (await import('../exports/HelpButton')).HelpButton),
  ],
  setup: latePart(async () => (await import('../story/setup/SetupStep')).SetupStep),
  pages: latePart(async () => (await import('../pages/grid/PageGrid')).PageGrid),
  cast: latePart(async () => (await import('../cast/references/CastPanel')).CastPanel),
  pagesTools: [latePart(async () => (await import('../exports/watermark/WatermarkButton')).WatermarkButton)],
  pageTools: [latePart(async () => (await import('../exports/PageExportButton')).PageExportButton)],
  pageVoice: latePart(async () => (await import('../cast/voices/VoiceStrip')).CardVoiceStrip),
  output: [
    latePart(async () => (await import('../cast/voices/VoicesPanel')).VoicesPanel),
    latePart(async () => (await import('../exports/ExportPanel')).ExportPanel),
    latePart(async () => (await import('../exports/VoiceHint')).VoiceHint),
  ],
};
