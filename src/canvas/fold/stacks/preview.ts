import { shownImageOf } from '@/canvas/model/nodeContent';
import { getNodeLabel, getNodePreview } from '@/canvas/model/nodePreview';
import { openDocument } from '@/canvas/model/openDocument';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { setPreviewMedia } from '@/canvas/view/flow/preview/mediaPreview';
import { createLog } from '@/common/log';
import { clamp } from '@/common/numbers';
import { toast } from '@/kit/dialogs/toast';
import { resolveAssetUrl } from '@/storage/media/displayUrl';
import { deckViewStore, type FoldLightboxItem } from '../deckViewStore';
import { goToDeckCard } from '../faces/foldDeckStores';
import { foldPlayback, type PlayPlace } from '../faces/foldPlayback';
import { titleOf } from '../strip/stripState';
import { deckCardIds } from './stackLists';

const log = createLog('canvas');

async function previewVideo(nodeId: string, video: string) {
  foldPlayback.stopNodes([nodeId]);
  const resolved = await resolveAssetUrl(video).catch(error => log.error('解析 asset URL 失败:', error));
  setPreviewMedia({ url: resolved || video, isVideo: true, nodeId });
}

function previewImages(deckId: string, cards: readonly CanvasNode[], deckIndex: number) {
  const deckTitle = titleOf(deckId);
  const items = cards.flatMap((card, at): FoldLightboxItem[] => {
    const url = isContent(card) && !card.data.video && (shownImageOf(card.data) || card.data.thumbnail);
    return url ? [{ id: card.id, deckIndex: at, url, title: `${getNodeLabel(card)} · ${deckTitle}` }] : [];
  });
  const index = items.findIndex(item => item.deckIndex === deckIndex);
  if (index < 0) toast.info('这张没有可放大的图片');
  else deckViewStore.setState({ lightbox: { deckId, items, index } });
}

/** Flips a deck to a card and shows that large. A sound plays where it was asked for. */
export function preview(deckId: string, index: number, where: PlayPlace = 'deck'): void {
  const cards = deckCardIds(openDocument.nodes, deckId).flatMap(id => openDocument.node(id) ?? []);
  const deckIndex = clamp(index, 0, cards.length - 1);
  const card = cards[deckIndex];
  if (!card) return;
  goToDeckCard(deckId, deckIndex);
  const { id: nodeId, kind, media = '', loading, label, text = '' } = getNodePreview(card);
  if (kind === 'video') void previewVideo(nodeId, media);
  else if (kind === 'text') deckViewStore.setState({ textPreview: { nodeId, title: label, text } });
  else if (kind !== 'audio') previewImages(deckId, cards, deckIndex);
  else if (!loading) foldPlayback.toggle({ place: where, nodeId });
}
