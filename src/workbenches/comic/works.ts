import type { NodeWorkKind } from '@/projects/nodeWork';
import { sheetWork } from './cast/sheets/sheetWork';
import { voiceWork } from './cast/voices/voiceWork';
import { exportWork } from './exports/exportWork';
import { watermarkWork } from './exports/watermark/watermarkWork';
import { coverWork } from './pages/cover/coverWork';
import { pageWork } from './pages/pageWork';
import { planWork } from './story/plan/planWork';
import { rewriteWork } from './story/rewrite/rewriteWork';

/** All work that lands its outcomes in comics. These modules load together with the editor: keep them small. */
export const comicWorks: readonly NodeWorkKind<never>[] = [
  pageWork,
  coverWork,
  sheetWork,
  voiceWork,
  planWork,
  rewriteWork,
  exportWork,
  watermarkWork,
];
