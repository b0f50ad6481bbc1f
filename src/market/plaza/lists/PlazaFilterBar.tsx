import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import type { ListingKind, MktPromptType, MktTopic, WorkMode } from '../../records';
import { rankLabels } from '../cards/cardTexts';
import { chooseDensity, densityOptions, type PlazaFilterState, usePlazaLook } from '../preferences';
import { CategoryEntry } from './CategoryEntry';
import { ChipFilter } from './ChipFilter';
import type { CategoryRecord } from './categories';
import { KeywordInput } from './KeywordInput';
import styles from './lists.module.css';

interface PlazaFilterBarProps {
  module: ListingKind;
  state: PlazaFilterState;
  updateState(change: Partial<PlazaFilterState>): void;
  categories: readonly CategoryRecord[];
  types?: readonly MktPromptType[];
  presetTags: readonly MktTopic[];
  /** How many are loaded. */
  resultCount: number;
  total: number;
  trailing?: ReactNode;
}

const ranks = Object.entries(rankLabels).map(([value, label]) => ({ value, label }));
const modes: { value: WorkMode | 'all'; label: string }[] = [
  { value: 'all', label: '全部' },
  { value: 'image', label: '图像' },
  { value: 'video', label: '视频' },
  { value: 'audio', label: '音频' },
  { value: 'prompt', label: '提示词' },
];

export function PlazaFilterBar(props: PlazaFilterBarProps) {
  const {
    module,
    state,
    updateState,
    categories,
    types = [],
    presetTags,
    resultCount,
    total,
    trailing,
  } = props;
  const [isExpanded, setExpanded] = useState(true);
  const density = usePlazaLook(look => look.density);
  const hasTypes = module === 'free' && state.mode === 'prompt' && types.length > 0;
  const foldLabel = isExpanded ? '收起子分类与标签' : '展开子分类与标签';
  return (
    <div className={styles.bar}>
      <div className={styles.row}>
        <CategoryEntry
          categories={categories}
          selectedId={state.categoryId}
          onClear={() => updateState({ categoryId: null })}
        />
        <KeywordInput
          value={state.kw}
          placeholder="搜索提示词模版 / 作者 / 标签…"
          onCommit={kw => updateState({ kw })}
        />
        <span className={styles.right}>
          <ChipFilter
            label="榜单"
            items={ranks}
            value={state.rank}
            onSelect={rank => updateState({ rank })}
          />
          {trailing}
        </span>
      </div>
      <div className={styles.row}>
        {(hasTypes || presetTags.length > 0) && (
          <IconButton size="sm" label={foldLabel} title={foldLabel} onClick={() => setExpanded(!isExpanded)}>
            {isExpanded ? <ChevronUp /> : <ChevronDown />}
          </IconButton>
        )}
        <SegmentedControl
          size="sm"
          aria-label="类型"
          options={modes.filter(({ value }) => value !== 'prompt' || module === 'free')}
          value={state.mode ?? 'all'}
          onChange={value =>
            updateState({
              mode: value === 'all' ? null : value,
              typeId: value === 'prompt' ? state.typeId : null,
            })
          }
        />
        <SegmentedControl
          size="sm"
          aria-label="展示密度"
          options={densityOptions}
          value={density}
          onChange={chooseDensity}
        />
        <span className={styles.count}>
          {resultCount} / {total}
        </span>
      </div>
      {isExpanded && hasTypes && (
        <ChipFilter
          scroll
          label="子类"
          ariaLabel="提示词 · 子类"
          items={[
            { value: null, label: '全部' },
            ...[...types].sort((a, b) => a.sort - b.sort).map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={state.typeId}
          onSelect={typeId => updateState({ typeId })}
        />
      )}
      {isExpanded && presetTags.length > 0 && (
        <ChipFilter
          scroll
          label="标签"
          items={presetTags.map(({ id, name }) => ({ value: String(id), label: name }))}
          value={state.tagId}
          onSelect={tagId => updateState({ tagId: tagId === state.tagId ? null : tagId })}
        />
      )}
    </div>
  );
}
