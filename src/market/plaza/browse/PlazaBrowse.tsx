import { useCallback, useState } from 'react';
import { CreditsAmount } from '@/account/credits/CreditsAmount';
import { usePagedList } from '@/account/usePagedList';
import { useRebateSummary } from '@/account/wallet/rebates/rebateSummary';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import type { PlazaTemplateItem } from '../../records';
import { listTemplates, type SuggestedTopic } from '../../requests/browse';
import { useSuggestedTopics } from '../../useSuggestedTopics';
import { heightOfTemplateCard, TemplateCard } from '../cards/TemplateCard';
import { CategoryDrawer } from '../lists/CategoryDrawer';
import { ListBody } from '../lists/ListBody';
import styles from '../lists/lists.module.css';
import { PlazaFilterBar } from '../lists/PlazaFilterBar';
import { PLAZA_PROMPT, trackPlazaListLoad } from '../plazaTelemetry';
import { type PlazaFilterState, usePlazaFilters, usePlazaLook } from '../preferences';
import { usePlazaCatalogue } from './usePlazaCatalogue';

interface PlazaBrowseProps {
  board: 'free' | 'fixed';
  active: boolean;
  onOpenDetail(templateId: string): void;
}

export const pageSize = 24;
const maxPages = 200;
const shownTopics = 5;

/** The name that a search text means. */
const topicNameOf = ({ kw }: PlazaFilterState) => kw.trim().replace(/^#/, '').trim();

const isTopicSearch = ({ kw }: PlazaFilterState) => kw.trim().startsWith('#');

async function loadTemplates(state: PlazaFilterState, page: number) {
  const { board, mode, typeId, categoryId, tagId, rank, kw } = state;
  const found = await listTemplates({
    board,
    mode,
    type_id: mode === 'prompt' ? typeId : null,
    category_id: categoryId,
    tag_id: tagId,
    rank,
    kw: kw.trim(),
    // Among all kinds, sounds would only be in the way, and prompts without results unless somebody looks for one.
    ...(mode === null && { hide_audio: 1 as const }),
    ...(mode === null && !kw.trim() && !tagId && { hide_outcomeless_prompts: 1 as const }),
    page,
    page_size: pageSize,
  });
  trackPlazaListLoad({ featureKey: PLAZA_PROMPT, count: found.items.length, module: board, page });
  return found;
}

function emptyTextOf(state: PlazaFilterState, matched?: readonly SuggestedTopic[]): string {
  if (!isTopicSearch(state)) return '暂无匹配结果';
  const name = topicNameOf(state);
  if (matched?.length) return '从上方选择一个话题查看相关作品';
  if (!name) return '继续输入话题名，例如 #Tavrel';
  return matched ? `没有找到「#${name}」这个话题` : '正在查找相关话题…';
}

/** The works that are free, or that are sold at a fixed price. */
export function PlazaBrowse({ board, active, onOpenDetail }: PlazaBrowseProps) {
  const [state, updateState] = usePlazaFilters(board);
  const isDrawerOpen = usePlazaLook(look => look.isDrawerOpen);
  const catalogue = usePlazaCatalogue({ withTypes: board === 'free' });
  const matched = useSuggestedTopics(topicNameOf(state) || undefined, shownTopics);
  const load = useCallback((page: number) => loadTemplates(state, page), [state]);
  const list = usePagedList<PlazaTemplateItem>(isTopicSearch(state) ? null : load, maxPages);
  const [topic, setTopic] = useState<{ id: string; name: string }>();
  const showTopic = useCallback((tagId: string) => updateState({ tagId, kw: '' }), [updateState]);
  const isPreset = catalogue.presetTags.some(({ id }) => String(id) === state.tagId);
  const renderCard = useCallback(
    (item: PlazaTemplateItem) => <TemplateCard item={item} onOpen={onOpenDetail} onTagClick={showTopic} />,
    [onOpenDetail, showTopic],
  );
  return (
    <div className={styles.view} data-active={active}>
      {active && <PanelUse />}
      <PlazaFilterBar
        module={board}
        {...catalogue}
        state={state}
        updateState={updateState}
        resultCount={list.items.length}
        total={list.total}
        trailing={<RebatePill />}
      />
      <div className={styles.body}>
        <CategoryDrawer
          categories={catalogue.categories}
          selectedId={state.categoryId}
          onSelect={categoryId => updateState({ categoryId })}
          open={isDrawerOpen}
        />
        <div className={styles.column}>
          {state.tagId !== null && !isPreset && (
            <div className={styles.matched}>
              <span className={styles.filterName}>话题</span>
              <Chip selected onRemove={() => updateState({ tagId: null })}>
                {topic?.id === state.tagId ? `#${topic.name}` : '所选话题'}
              </Chip>
            </div>
          )}
          {matched && matched.length > 0 && (
            <div className={styles.matched}>
              <span className={styles.filterName}>相关话题</span>
              {matched.map(({ id, name, usage_count }) => (
                <Chip
                  key={id}
                  onSelect={() => {
                    setTopic({ id: String(id), name });
                    showTopic(String(id));
                  }}
                >
                  #{name} <small>{usage_count}</small>
                </Chip>
              ))}
            </div>
          )}
          <ListBody
            list={list}
            active={active}
            renderCard={renderCard}
            heightOf={heightOfTemplateCard}
            emptyText={emptyTextOf(state, matched)}
          />
        </div>
      </div>
    </div>
  );
}

function PanelUse() {
  usePanelTracking(PLAZA_PROMPT);
  return null;
}

function RebatePill() {
  const { hasClaimable, claimableTotal } = useRebateSummary();
  if (!hasClaimable) return null;
  return (
    <Button variant="secondary" size="sm" onClick={() => sendWindowEvent('orvex_open_rebates')}>
      待领取返佣 <CreditsAmount value={claimableTotal} interactive={false} /> · 去领取
    </Button>
  );
}
