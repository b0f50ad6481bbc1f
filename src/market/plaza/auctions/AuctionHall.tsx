import { useCallback, useState } from 'react';
import { usePagedList } from '@/account/usePagedList';
import { readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { useMktClientConfig } from '../../clientConfig';
import type { PlazaAuctionItem } from '../../records';
import { listAuctions } from '../../requests/browse';
import { pageSize } from '../browse/PlazaBrowse';
import { usePlazaCatalogue } from '../browse/usePlazaCatalogue';
import { CategoryDrawer } from '../lists/CategoryDrawer';
import { ListBody } from '../lists/ListBody';
import styles from '../lists/lists.module.css';
import { PlazaFilterBar } from '../lists/PlazaFilterBar';
import { PLAZA_AUCTION, trackPlazaListLoad } from '../plazaTelemetry';
import { type PlazaFilterState, usePlazaFilters, usePlazaLook } from '../preferences';
import { AuctionCard, heightOfAuctionCard } from './AuctionCard';
import { AuctionRulesPopover, AuctionRulesStrip } from './AuctionRules';

async function loadAuctions({ mode, categoryId, tagId, rank, kw }: PlazaFilterState, page: number) {
  const found = await listAuctions({
    mode,
    category_id: categoryId,
    tag_id: tagId,
    rank,
    kw: kw.trim(),
    page,
    page_size: pageSize,
  });
  trackPlazaListLoad({ featureKey: PLAZA_AUCTION, count: found.items.length, module: 'auction', page });
  return found;
}

function useFoldedRules() {
  const [isFolded, setFolded] = useState(() => readSetting(settingsKeys.plazaRulesFolded) === '1');
  function fold(next: boolean) {
    setFolded(next);
    if (next) writeSetting(settingsKeys.plazaRulesFolded, '1');
    else removeSetting(settingsKeys.plazaRulesFolded);
  }
  return [isFolded, fold] as const;
}

interface AuctionHallProps {
  active: boolean;
  onOpenDetail(templateId: string): void;
}

/** The works that take bids now. */
export function AuctionHall({ active, onOpenDetail }: AuctionHallProps) {
  const [state, updateState] = usePlazaFilters('auction');
  const isDrawerOpen = usePlazaLook(look => look.isDrawerOpen);
  const { categories, presetTags } = usePlazaCatalogue();
  const config = useMktClientConfig();
  const [isFolded, foldRules] = useFoldedRules();
  const load = useCallback((page: number) => loadAuctions(state, page), [state]);
  const list = usePagedList<PlazaAuctionItem>(load);
  const renderCard = useCallback(
    (item: PlazaAuctionItem) => (
      <AuctionCard
        item={item}
        active={active}
        onOpen={onOpenDetail}
        onTagClick={tagId => updateState({ tagId })}
      />
    ),
    [active, onOpenDetail, updateState],
  );
  return (
    <div className={styles.view} data-active={active}>
      {active && <PanelUse />}
      <PlazaFilterBar
        module="auction"
        state={state}
        updateState={updateState}
        categories={categories}
        presetTags={presetTags}
        resultCount={list.items.length}
        total={list.total}
        trailing={isFolded && <AuctionRulesPopover config={config} onPin={() => foldRules(false)} />}
      />
      {!isFolded && <AuctionRulesStrip config={config} onCollapse={() => foldRules(true)} />}
      <div className={styles.body}>
        <CategoryDrawer
          categories={categories}
          selectedId={state.categoryId}
          onSelect={categoryId => updateState({ categoryId })}
          open={isDrawerOpen}
        />
        <ListBody
          list={list}
          active={active}
          renderCard={renderCard}
          heightOf={heightOfAuctionCard}
          emptyText="当前没有进行中的竞价"
        />
      </div>
    </div>
  );
}

function PanelUse() {
  usePanelTracking(PLAZA_AUCTION);
  return null;
}
