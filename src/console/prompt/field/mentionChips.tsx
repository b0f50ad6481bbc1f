import { useMemo } from 'react';
import type { MentionCanvasItem, PickerAsset } from '@/canvas/view/mentions/records';
import { MediaThumb } from '@/canvas/view/mentions/thumbs';
import { useConsole } from '../../store';
import { mentionDisplayName, type PromptToken } from '../text/tokens';

/** Label and preview of a mention's chip, from the item that it names. */
export function useMentionChips(assets: readonly PickerAsset[], canvasItems: readonly MentionCanvasItem[]) {
  const known = useConsole(state => state.mentionedAssets);
  return useMemo(() => {
    const assetOf = (token: PromptToken) => assets.find(({ id }) => id === token.mentionAssetId);
    const itemOf = (token: PromptToken) => canvasItems.find(({ id }) => id === token.mentionAssetId);
    return {
      getMentionLabel(token: PromptToken) {
        const name = mentionDisplayName(assetOf(token) ?? itemOf(token), token.mentionName);
        return token.mentionAlias ? `${name}=${token.mentionAlias}` : name;
      },
      renderMentionPreview(token: PromptToken) {
        const asset = assetOf(token);
        if (asset) return <MediaThumb kind={asset.type} url={asset.url} />;
        const item = itemOf(token);
        // A picture that is no reference any more still goes along.
        const url =
          item?.previewUrl || (item ?? known.find(one => one.assetId === token.mentionAssetId))?.imageUrl;
        return <MediaThumb kind={item?.kind} url={url} />;
      },
    };
  }, [assets, canvasItems, known]);
}
