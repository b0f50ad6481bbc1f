import { useCallback, useState } from 'react';
import { useLoader } from '@/account/useLoader';
import { createLog } from '@/common/log';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { listStyleCategories, type PlazaStyleItem } from '../../requests/styles';
import { CategoryDrawer } from '../lists/CategoryDrawer';
import { CategoryEntry } from '../lists/CategoryEntry';
import { ChipFilter } from '../lists/ChipFilter';
import { type CategoryRecord, categoryRecords } from '../lists/categories';
import { KeywordInput } from '../lists/KeywordInput';
import { ListBody } from '../lists/ListBody';
import styles from '../lists/lists.module.css';
import { PLAZA_STYLE, trackPlazaDetail, trackPlazaUse } from '../plazaTelemetry';
import {
  chooseDensity,
  densityOptions,
  type StyleChoice,
  usePlazaLook,
  usePlazaMemory,
} from '../preferences';
import { heightOfStyleCard, StyleCard } from './StyleCard';
import { StyleDetailDialog } from './StyleDetailDialog';
import { useStyleList } from './useStyleList';

const log = createLog('创作广场');
const recommended: CategoryRecord = { id: 'recommended', name: '推荐', parentId: null };

const scopes = [
  { value: 'plaza', label: '广场' },
  { value: 'favorites', label: '我的收藏' },
  { value: 'recent', label: '最近使用' },
] as const;
const mediaTypes = [
  { value: 'all', label: '全部' },
  { value: 'image', label: '图像' },
  { value: 'video', label: '视频' },
] as const;

const loadCategories = () =>
  listStyleCategories().then(
    ({ items }) => categoryRecords(items),
    error => log.warn('风格分类拉取失败', error),
  );

const update = (change: Partial<StyleChoice>) =>
  usePlazaMemory.setState(({ style }) => ({ style: { ...style, ...change } }));

interface StylePlazaProps {
  active: boolean;
  /** Puts a style on the canvas. */
  onUse(style: PlazaStyleItem): void;
}

/** Looks to put on the canvas with one click. */
export function StylePlaza({ active, onUse }: StylePlazaProps) {
  usePanelTracking(PLAZA_STYLE);
  const choice = usePlazaMemory(({ style }) => style);
  const { density, isDrawerOpen } = usePlazaLook();
  const categories = [recommended, ...(useLoader(loadCategories).data ?? [])];
  const list = useStyleList(choice);
  const [detailId, setDetailId] = useState<PlazaStyleItem['id']>();
  const detail = list.items.find(({ id }) => id === detailId);

  const { toggleFavorite } = list;
  const use = useCallback(
    (item: PlazaStyleItem) => {
      trackPlazaUse({ featureKey: PLAZA_STYLE, kind: 'style' });
      onUse(item);
    },
    [onUse],
  );
  const renderCard = useCallback(
    (item: PlazaStyleItem) => (
      <StyleCard
        item={item}
        onUse={use}
        onToggleFavorite={toggleFavorite}
        onOpenDetail={({ id, media_type }) => {
          trackPlazaDetail({ featureKey: PLAZA_STYLE, itemKind: media_type });
          setDetailId(id);
        }}
      />
    ),
    [use, toggleFavorite],
  );
  const isPlaza = choice.scope === 'plaza';
  return (
    <div className={styles.view} data-active={active}>
      <div className={styles.bar}>
        <div className={styles.row}>
          {isPlaza && (
            <>
              <CategoryEntry
                categories={categories}
                selectedId={choice.categoryId}
                showsPath
                onClear={() => update({ categoryId: null })}
              />
              <KeywordInput
                value={choice.keyword}
                placeholder="搜索风格 / 作者…"
                onCommit={keyword => update({ keyword })}
              />
            </>
          )}
          <span className={styles.right}>
            <ChipFilter
              label="范围"
              items={scopes}
              value={choice.scope}
              onSelect={scope => {
                setDetailId(undefined);
                update({ scope });
              }}
            />
          </span>
        </div>
        <div className={styles.row}>
          {isPlaza && (
            <SegmentedControl
              size="sm"
              aria-label="媒体类型"
              options={mediaTypes}
              value={choice.mediaType}
              onChange={mediaType => update({ mediaType })}
            />
          )}
          <SegmentedControl
            size="sm"
            aria-label="展示密度"
            options={densityOptions}
            value={density}
            onChange={chooseDensity}
          />
        </div>
      </div>
      <div className={styles.body}>
        {isPlaza && (
          <CategoryDrawer
            categories={categories}
            selectedId={choice.categoryId}
            onSelect={categoryId => update({ categoryId })}
            open={isDrawerOpen}
          />
        )}
        <ListBody
          list={list}
          active={active}
          renderCard={renderCard}
          heightOf={heightOfStyleCard}
          emptyText="没有找到风格"
        />
      </div>
      {detail && (
        <StyleDetailDialog
          item={detail}
          onClose={() => setDetailId(undefined)}
          onUse={use}
          onToggleFavorite={toggleFavorite}
        />
      )}
    </div>
  );
}
