import type { MenuItem } from '@/kit/overlays/MenuList';
import { invokeAction } from '../../actions/actionRegistry';
import type { EditorAction } from '../../actions/editorActions';
import { listAnimatedPropertyRows } from '../../animation/readKeyframes';
import type { EditorCore } from '../../core/EditorCore';
import { useTimelineSettingsStore } from '../../core/stores/timelineSettingsStore';
import { isHideableElement, isMediaBacked, type TimelineElement } from '../../model/elements';
import { elementHasSound, isElementMuted } from '../../model/sound';
import type { TimelineTrack } from '../../model/tracks';
import { useAssetPanelStore } from '../../panels/assetPanelStore';
import { canToggleSourceAudio, getSourceAudioToggleLabel } from '../edits/sourceAudio';

const item = (label: string, onSelect: () => void, rest?: Partial<MenuItem>): MenuItem => ({
  key: label,
  label,
  onSelect,
  ...rest,
});

const action = (label: string, id: EditorAction, rest?: Partial<MenuItem>) =>
  item(label, () => invokeAction(id), rest);

const offered = (items: (MenuItem | false | undefined)[]) => items.filter(each => !!each);

const separator: MenuItem = { key: 'separator', separator: true };

function elementMenu({ selection, media }: EditorCore, element: TimelineElement): MenuItem[] {
  const count = selection.getSelectedElements().length;
  const isAlone = count === 1;
  const mediaAsset = isMediaBacked(element) ? media.getAsset({ id: element.mediaId }) : undefined;
  const { expandedElementIds, toggleElementExpanded } = useTimelineSettingsStore.getState();
  const hasKeyframes = listAnimatedPropertyRows({ animations: element.animations }).length > 0;
  return offered([
    action('分割', 'split'),
    action('拷贝', 'copy-selected'),
    action('剪切', 'cut-selected'),
    isAlone && action('复制', 'duplicate-selected'),
    elementHasSound({ element, mediaAssets: media.getAssets() }) &&
      action(isElementMuted({ element }) ? '取消静音' : '静音', 'toggle-elements-muted-selected'),
    isAlone &&
      canToggleSourceAudio({ element, mediaAsset }) &&
      action(getSourceAudioToggleLabel({ element }), 'toggle-source-audio'),
    isHideableElement(element) &&
      action(element.hidden ? '显示' : '隐藏', 'toggle-elements-visibility-selected'),
    hasKeyframes &&
      item(expandedElementIds.has(element.id) ? '折叠关键帧' : '展开关键帧', () =>
        toggleElementExpanded(element.id),
      ),
    isAlone &&
      mediaAsset &&
      item('定位素材', () => useAssetPanelStore.getState().requestRevealMedia(mediaAsset.id)),
    isAlone && isMediaBacked(element) && { key: 'replace', label: '替换素材', disabled: true },
    separator,
    action(isAlone ? '删除' : `删除 ${count} 个元素`, 'delete-selected', { danger: true }),
  ]);
}

function trackMenu({ timeline }: EditorCore, track: TimelineTrack): MenuItem[] {
  const { overlay = [], main } = timeline.getTracks() ?? {};
  const trackId = track.id;
  const layer = overlay.indexOf(track);
  return offered([
    action('粘贴元素', 'paste-copied'),
    (track.type === 'video' || track.type === 'audio') &&
      item(track.muted ? '取消静音轨道' : '静音轨道', () => timeline.toggleTrackMute({ trackId })),
    track.type !== 'audio' &&
      item(track.hidden ? '显示轨道' : '隐藏轨道', () => timeline.toggleTrackVisibility({ trackId })),
    layer >= 0 &&
      item('上移一层', () => timeline.moveTrack({ trackId, direction: 'up' }), { disabled: layer === 0 }),
    layer >= 0 &&
      item('下移一层', () => timeline.moveTrack({ trackId, direction: 'down' }), {
        disabled: layer === overlay.length - 1,
      }),
    track !== main && separator,
    track !== main &&
      item('删除轨道', () => timeline.removeTrack({ trackId }), { danger: true, disabled: track.locked }),
  ]);
}

/** The menu of the transition, clip or track under the pointer. A clip that isn't selected becomes the selection. */
export function openMenuOn(editor: EditorCore, target: Element): MenuItem[] {
  const { timeline, selection } = editor;
  const idOf = (kind: string) => target.closest(`[data-${kind}-id]`)?.getAttribute(`data-${kind}-id`);
  const track = timeline.getTrackById({ trackId: idOf('track') ?? '' });
  const [transitionId, elementId] = [idOf('transition'), idOf('element')];
  if (!track || (track.locked && (transitionId || elementId))) return [];
  if (transitionId)
    return [item('删除转场', () => timeline.removeTransition({ trackId: track.id, transitionId }))];
  const element = track.elements.find(({ id }) => id === elementId);
  if (!element) return trackMenu(editor, track);
  if (selection.getSelectedElements().some(ref => ref.elementId === element.id))
    selection.clearKeyframeSelection();
  else selection.setSelectedElements({ elements: [{ trackId: track.id, elementId: element.id }] });
  return elementMenu(editor, element);
}
