import { Check, ImageOff, Pause, Play, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { neighbours } from '@/generation/neighbours';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SearchInput } from '@/kit/controls/SearchInput';
import { SegmentedControl, type SegmentedOption } from '@/kit/controls/SegmentedControl';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { useAssetSearch } from '@/storage/library/assetSearch';
import { useCardAudio } from '../assets/useCardAudio';
import { MediaTile } from '../pane/MediaTile';
import type { MediaChoice, PickedKind } from './choices';
import styles from './picking.module.css';

/** Where the choices come from; "images" is a studio's own list. */
export type PickerMode = 'canvas' | 'library' | 'images';

interface PickerTabs<Choice> {
  /** Without "all", which comes first. */
  options: readonly SegmentedOption[];
  matches(choice: Choice, tab: string): boolean;
}

export interface MediaPickerDialogProps<Choice extends MediaChoice> {
  mode: PickerMode;
  kind?: PickedKind;
  choices: readonly Choice[];
  loading?: boolean;
  /** How many may be chosen. */
  max?: number;
  /** A click on a choice takes it; there is nothing to confirm. */
  instant?: boolean;
  tabs?: PickerTabs<Choice>;
  zIndex?: number;
  /** In the order in which they were chosen. The dialog closes first. */
  onPick(picked: Choice[]): void;
  /** When given, a choice can be deleted where it lies. */
  onRemove?(choice: Choice): void;
  onClose(): void;
}

const nouns = { image: '图片', audio: '音频' };

function textsOf(mode: PickerMode, kind: PickedKind) {
  const noun = nouns[kind];
  return {
    canvas: { noun, title: `从当前画布选择${noun}`, empty: `当前画布没有${noun}节点`, hint: '' },
    library: {
      noun,
      title: `从资产库选择${noun}`,
      empty: `资产库里还没有${noun}`,
      hint: `可在画布上把${noun}「加入资产库」后再来选`,
    },
    images: { noun: '形象', title: '选择形象', empty: '还没有形象', hint: '' },
  }[mode];
}

function SoundButton({ url, name }: { url: string; name: string }) {
  const { isPlaying, toggle } = useCardAudio(url);
  return (
    <IconButton
      size="sm"
      className={styles.corner}
      label={`${isPlaying ? '暂停' : '试听'}：${name}`}
      onClick={() => void toggle()}
    >
      {isPlaying ? <Pause size={14} /> : <Play size={14} />}
    </IconButton>
  );
}

interface ChoiceCardProps {
  choice: MediaChoice;
  kind: PickedKind;
  /** From 1; 0 when it isn't chosen. */
  rank: number;
  showsRank: boolean;
  disabled: boolean;
  onChoose(): void;
  onTake(): void;
  onRemove?(): void;
}

function ChoiceCard(props: ChoiceCardProps) {
  const { choice, kind, rank, showsRank, disabled, onChoose, onTake, onRemove } = props;
  const [isRemoving, setRemoving] = useState(false);
  const { name, url } = choice;
  return (
    <li className={styles.card} data-selected={rank > 0}>
      <button
        type="button"
        className={styles.choice}
        title={name}
        // Without it the state of a medium that is still on its way would belong to the name.
        aria-label={name}
        aria-pressed={rank > 0}
        disabled={disabled}
        onClick={onChoose}
        onDoubleClick={onTake}
      >
        <span className={styles.face}>
          <MediaTile type={kind} url={url} />
        </span>
        <span className={styles.name}>{name}</span>
      </button>
      {rank > 0 && <span className={styles.rank}>{showsRank ? rank : <Check size={12} />}</span>}
      {kind === 'audio' && <SoundButton url={url} name={name} />}
      {onRemove && !isRemoving && (
        <IconButton
          size="sm"
          className={styles.corner}
          label="删除形象"
          title="删除形象"
          onClick={() => setRemoving(true)}
        >
          <Trash2 size={14} />
        </IconButton>
      )}
      {onRemove && isRemoving && (
        <div className={styles.removing}>
          <span>确认删除？</span>
          <Button size="sm" variant="ghost" autoFocus onClick={() => setRemoving(false)}>
            取消
          </Button>
          <Button size="sm" variant="danger" onClick={onRemove}>
            删除
          </Button>
        </div>
      )}
    </li>
  );
}

/** Offers pictures or sounds of the canvas, the library or a studio. It starts anew each time it is rendered. */
export function MediaPickerDialog<Choice extends MediaChoice>(props: MediaPickerDialogProps<Choice>) {
  const { mode, kind = 'image', choices, loading, max = 1, instant, tabs, onPick, onRemove, onClose } = props;
  const [query, setQuery] = useState('');
  const [tab, setTab] = useState('all');
  const [chosenIds, setChosenIds] = useState<readonly string[]>([]);
  const { noun, title, empty, hint } = textsOf(mode, kind);
  const matchesSearch = useAssetSearch();
  const shown = choices.filter(
    choice => matchesSearch(choice, query) && (tab === 'all' || !tabs || tabs.matches(choice, tab)),
  );
  const chosen = chosenIds.flatMap(id => choices.find(choice => choice.id === id) ?? []);
  const isFull = max > 1 && chosen.length >= max;

  async function take(picked: Choice[]) {
    onClose();
    const latest = await neighbours.drawPictures(picked.flatMap(({ nodeId = [] }) => nodeId));
    if (latest) onPick(picked.map(choice => ({ ...choice, url: latest(choice.url, choice.nodeId) })));
  }

  function choose(choice: Choice) {
    if (instant) return take([choice]);
    const isChosen = chosenIds.includes(choice.id);
    if (max === 1) return setChosenIds([choice.id]);
    setChosenIds(isChosen ? chosenIds.filter(id => id !== choice.id) : [...chosenIds, choice.id]);
  }

  function remove(choice: Choice) {
    setChosenIds(chosenIds.filter(id => id !== choice.id));
    onRemove?.(choice);
  }

  function status() {
    if (max === 1) return chosen[0] ? `已选择：${chosen[0].name}` : `未选择${noun}`;
    const unit = kind === 'image' ? '张' : '段';
    return `已选 ${chosen.length} ${unit}${isFull ? '，已达上限' : `，还可再选 ${max - chosen.length} ${unit}`}`;
  }

  function body() {
    if (loading) return <EmptyState icon={<Spinner size={24} />} title="加载中…" />;
    if (shown.length === 0) {
      const isFiltered = choices.length > 0 && (query.trim() !== '' || tab !== 'all');
      return (
        <EmptyState
          icon={<ImageOff size={24} />}
          title={isFiltered ? `没有符合条件的${noun}` : empty}
          hint={isFiltered ? undefined : hint}
        />
      );
    }
    return (
      <ul className={styles.grid}>
        {shown.map(choice => {
          const rank = chosenIds.indexOf(choice.id) + 1;
          return (
            <ChoiceCard
              key={choice.id}
              choice={choice}
              kind={kind}
              rank={rank}
              showsRank={max > 1}
              disabled={isFull && rank === 0}
              onChoose={() => choose(choice)}
              onTake={() => max === 1 && !instant && take([choice])}
              onRemove={onRemove && (() => remove(choice))}
            />
          );
        })}
      </ul>
    );
  }

  const footer = (
    <div className={styles.foot}>
      <span className={styles.status} role="status">
        {status()}
      </span>
      <Button variant="ghost" onClick={onClose}>
        取消
      </Button>
      <Button disabled={chosen.length === 0} onClick={() => take(chosen)}>
        {max === 1 ? '确定使用' : '添加'}
      </Button>
    </div>
  );
  return (
    <Modal
      open
      title={title}
      width={720}
      height={600}
      zIndex={props.zIndex}
      classNames={{ body: styles.body }}
      footer={instant ? undefined : footer}
      onClose={onClose}
    >
      <div className={styles.bar}>
        {tabs && (
          <SegmentedControl
            aria-label="分类"
            value={tab}
            options={[{ value: 'all', label: '全部' }, ...tabs.options]}
            onChange={setTab}
          />
        )}
        <SearchInput value={query} onChange={setQuery} placeholder="搜索名字" />
      </div>
      {body()}
    </Modal>
  );
}
