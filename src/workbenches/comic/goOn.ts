import { analyzeStyleImage } from './cast/references/styleAnalysis';
import { drawSheet, lacksSheet } from './cast/sheets/drawSheet';
import { voicePage } from './cast/voices/voicePage';
import { drawCover } from './pages/cover/cover';
import { drawPage } from './pages/queue/drawPage';
import { currentComic } from './project/patch';
import type { ComicPlace } from './records';
import { startPlan } from './story/plan/runPlan';
import { startRewrite } from './story/rewrite/rewriteStory';

const isResumed = true;

const assetOf = ({ nodeId }: ComicPlace, assetId: string) =>
  currentComic(nodeId).assets.find(({ id }) => id === assetId);

/** How to go on with a part, by the beginning of its name in `comicParts`. */
const roads: Record<string, (place: ComicPlace, id: string) => unknown> = {
  page: (place, id) => drawPage(place, id, { isResumed }),
  sheet(place, id) {
    const onlyOpen = lacksSheet(assetOf(place, id) ?? {});
    return drawSheet(place, id, { isResumed, onlyOpen, words: { failed: '设定图生成失败' } });
  },
  voice: (place, id) => voicePage(place, id, { isResumed }),
  cover: place => drawCover(place, { isResumed }),
  plan: (place, scope) => startPlan(place, scope, { isResumed }),
  rewrite: (place, scope) => startRewrite(place, scope),
  style(place, id) {
    const asset = assetOf(place, id);
    if (asset) analyzeStyleImage(place, asset, { isResumed });
  },
};

/** Goes on with a part that an earlier page of the studio has left half-done: see `goOnWithComic`. */
export function goOn(place: ComicPlace, part: string): void {
  const [road = '', ...id] = part.split(':');
  roads[road]?.(place, id.join(':'));
}
