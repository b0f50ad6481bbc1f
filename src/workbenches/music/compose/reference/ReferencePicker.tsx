/*
 * Lets the user search three origins, listen to the sounds and pick one as the reference. The
 * user's own songs come in as props, while canvas and library are read when their tab opens. The
 * chosen card and the heard card are separate states, so listening never changes the choice. Both
 * the footer button and a double click end in `take`, which hands the item's `pick` to the parent.
 */
import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { createLog } from '@/common/log';
import { Button } from '@/kit/controls/Button';
import { SearchInput } from '@/kit/controls/SearchInput';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { CardGrid } from '@/kit/lists/CardGrid';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { useAssetSearch } from '@/storage/library/assetSearch';
import type { MusicWork } from '../../model/musicWork';
import { externalSongKey } from '../../model/sources';
import { Note } from '../fields/Note';
import { PickerCard } from './PickerCard';
import { canvasItems, emptyText, loadLibraryItems, type PickerItem, songItems } from './pickerItems';
import styles from './reference.module.css';
import { originOf, type ReferenceOrigin, referenceOrigins } from './referenceOrigin';
import type { ReferencePick } from './useReference';
import { useReferencePreview } from './useReferencePreview';

const log = createLog('music');

/** The sounds of the canvas or the library, read when their page opens; nothing while they load. */
function useCandidates(origin: ReferenceOrigin): { items?: readonly PickerItem[]; hasFailed?: boolean } {
  // The answer is stored with the origin it belongs to, so that it can be told from an answer for
  // another tab.
  const [found, setFound] = useState<{
    origin: ReferenceOrigin;
    items?: PickerItem[];
    hasFailed?: boolean;
  }>();
  useEffect(() => {
    // Turned off when the tab changes or the picker closes. Otherwise a slow library answer could
    // replace the canvas items that were shown meanwhile.
    let isWanted = true;
    const show = (answer: Omit<NonNullable<typeof found>, 'origin'>) =>
      isWanted && setFound({ origin, ...answer });
    // The canvas is read in one go; the library answers later and may fail. `mine` needs neither,
    // as its songs are props.
    if (origin === 'canvas') show({ items: canvasItems() });
    if (origin === 'library') {
      loadLibraryItems().then(
        items => show({ items }),
        error => {
          log.warn('读取资产库失败', error);
          show({ hasFailed: true });
        },
      );
    }
    return () => {
      isWanted = false;
    };
  }, [origin]);
  // In the first render after a switch, `found` still holds the former tab's answer. It is
  // withheld, and the empty result reads as loading.
  return found?.origin === origin ? found : {};
}

interface ReferencePickerProps {
  songs: readonly MusicWork[];
  /** The present reference, uncut. */
  selected: MusicWork | undefined;
  /**
   * True while a pick is being worked on; it blocks further picks.
   */
  isBusy: boolean;
  onClose(): void;
  onConfirm(pick: ReferencePick): void;
}

/** Lets the user choose the song that is remixed. */
export function ReferencePicker({ songs, selected, isBusy, onClose, onConfirm }: ReferencePickerProps) {
  // Opens on the tab that the present reference came from.
  const [origin, setOrigin] = useState(() => originOf(selected));
  const [query, setQuery] = useState('');
  // An external song is matched by the key taken from its id, and other songs by the id itself, so
  // that the present reference shows as selected in its list.
  const [chosenKey, setChosenKey] = useState(selected && (externalSongKey(selected.id) ?? selected.id));
  const [heard, setHeard] = useState<Pick<PickerItem, 'key' | 'audioUrl'>>();
  const preview = useReferencePreview(heard?.audioUrl);
  // An effect event sees the newest `preview` without being a dependency, so the effect below runs
  // for a new address and not for each change of playback.
  const startHeard = useEffectEvent(() => void preview.start());
  const heardUrl = heard?.audioUrl;
  // Starting waits for this effect because the preview hook gets the new address only in the
  // render after `setHeard`.
  useEffect(() => {
    if (heardUrl) startHeard();
  }, [heardUrl]);

  const candidates = useCandidates(origin);
  const mine = useMemo(() => songItems(songs), [songs]);
  const all = origin === 'mine' ? mine : candidates.items;
  const matches = useAssetSearch();
  const items = all?.filter(({ title, prompt }) => matches({ name: title, prompt }, query));
  // Searched in `all`, not in the filtered items: a query that hides the chosen card leaves the
  // confirm button usable. A tab that lacks the key disables it.
  const chosen = all?.find(({ key }) => key === chosenKey);
  const { name, note } = referenceOrigins.find(({ id }) => id === origin) ?? { name: '', note: '' };

  // A new address is started by the effect above. With the same address that effect doesn't run,
  // so playback is handled here: the same card toggles, while another card with the same sound
  // takes over the display and starts it only if it isn't playing.
  function hear(item: PickerItem) {
    const isSameSound = item.audioUrl === heard?.audioUrl;
    setHeard(item);
    if (!isSameSound) return;
    if (item.key === heard?.key) preview.toggle();
    else if (!preview.playing) void preview.start();
  }

  function take(item: PickerItem) {
    // A double click bypasses the footer button and its loading state, so the check is needed
    // here.
    if (isBusy) return;
    setChosenKey(item.key);
    // Takes the sound away from the preview before the parent acts on the pick.
    setHeard(undefined);
    onConfirm(item.pick);
  }

  function messageOf(): string {
    // A failure leaves `items` undefined too, so it must be asked for first, or it would read as
    // loading forever.
    if (candidates.hasFailed) return '资产库读取失败，请稍后重试';
    // The flag tells "nothing matches" from "nothing there": it is true only when the query has
    // more than blanks and the unfiltered list isn't empty.
    return items ? emptyText(origin, query.trim() !== '' && all?.length !== 0) : '正在读取资产库…';
  }

  return (
    <Modal
      open
      sub
      width={680}
      title="选择参考音乐"
      initialFocus="input"
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            取消
          </Button>
          <Button disabled={!chosen} loading={isBusy} onClick={() => chosen && take(chosen)}>
            使用此曲
          </Button>
        </>
      }
    >
      <div className={`cx-stack cx-apart ${styles.picker}`}>
        <p>从我的音乐、当前画布或资产库中选择一首作为改编的参考</p>
        <div className={`cx-row cx-ends cx-apart ${styles.bar}`}>
          <SegmentedControl
            aria-label="参考音乐来源"
            value={origin}
            options={referenceOrigins.map(({ id, name: label }) => ({ value: id, label }))}
            onChange={next => {
              // The card being heard is about to leave the list, and its pause button with it.
              setHeard(undefined);
              setOrigin(next);
            }}
          />
          <SearchInput
            ariaLabel="搜索参考音乐"
            placeholder={origin === 'mine' ? '搜索名称或风格' : '搜索名称'}
            value={query}
            onChange={setQuery}
          />
        </div>
        {items && items.length > 0 ? (
          <div role="listbox" aria-label={name} tabIndex={-1} className={styles.list}>
            <CardGrid
              items={items}
              keyOf={({ key }) => key}
              leastWidth={190}
              gap={8}
              heightOf={() => 56}
              className={styles.grid}
              renderCard={item => (
                <PickerCard
                  item={item}
                  isSelected={item.key === chosenKey}
                  preview={item.key === heard?.key ? preview : undefined}
                  onSelect={() => setChosenKey(item.key)}
                  onTake={() => take(item)}
                  onHear={() => hear(item)}
                />
              )}
            />
          </div>
        ) : (
          <EmptyState size="sm" className={styles.none} title={messageOf()} />
        )}
        <Note>{note}</Note>
      </div>
    </Modal>
  );
}
