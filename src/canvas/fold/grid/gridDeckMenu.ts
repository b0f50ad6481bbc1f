import type { MenuItem } from '@/kit/overlays/MenuList';
import { currentDeckFace, currentDeckIndex } from '../faces/foldDeckStores';
import type { FoldStackApi } from '../foldStack';
import type { GridDeck } from './foldGridStore';

export function buildGridDeckMenuItems(
  leadId: string,
  { deckId, count }: GridDeck,
  api: FoldStackApi,
): MenuItem[] {
  const face = currentDeckFace(deckId);
  const focus = () => api.focusGridDeck(leadId, deckId);

  function preview() {
    // A deck in the grid has no play button, so a sound plays on its card in the row.
    const isSound = face?.kind === 'audio';
    if (isSound) focus();
    api.preview(deckId, currentDeckIndex(deckId), isSound ? 'card' : 'deck');
  }

  return [
    { key: 'focus', label: '抽到第一张并展开', onSelect: focus },
    { key: 'card', separator: true },
    { key: 'preview', label: '放大预览当前张', onSelect: preview },
    {
      key: 'move-out',
      label: '当前张移出折叠堆',
      disabled: !face,
      onSelect: () => face && api.moveOut(deckId, face.id),
    },
    {
      key: 'extract',
      label: '当前张提取副本到画布（不拆原关联）',
      disabled: !face,
      onSelect: () => face && api.extractCopy(deckId, face.id),
    },
    { key: 'deck', separator: true },
    {
      key: 'dissolve',
      label: `解散这一堆（${count} 张 · 回到画布）`,
      onSelect: () => api.dissolveDeckInGroup(leadId, deckId),
    },
  ];
}
