import type { ComponentType } from 'react';
import { latePart } from '@/kit/late/latePart';
import type { ComicPage } from '../records';

/**
 * Where the workbench's rooms show what they have. A place without a part shows nothing, and so does a step without any.
 * Give a `latePart`, or a small component.
 */
export const comicPlaces: {
  /** At the end of the bar, through all steps. */
  barTools: readonly ComponentType[];
  /** 创作设置, whole. */
  setup?: ComponentType;
  /** 分镜生图: the pages, and what stands beside them. */
  pages?: ComponentType;
  cast?: ComponentType;
  /** Above the pages, beside the button that draws them all. */
  pagesTools: readonly ComponentType[];
  /** In the row of buttons of each page, and below that. */
  pageTools: readonly ComponentType<{ page: ComicPage }>[];
  pageVoice?: ComponentType<{ page: ComicPage }>;
  /** 配音导出, side by side. */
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
