/*
 * Shows what the user can use from the marketplace: favorite prompts and bought works, one tab at
 * a time. Favorites arrive as a whole list and are cut into pages here, whereas purchases are read
 * page by page through useHubPages. The use and library buttons come from detailSlots and are left
 * out when a slot is empty. Using something calls back up to LibraryTabs, which passes on its own
 * onClose.
 */
import { FileText } from 'lucide-react';
import { useState } from 'react';
import { HubPager, HubPagerHeader } from '@/account/hub/widgets/pagers';
import { useLoader } from '@/account/useLoader';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { onWindowEvent } from '@/common/windowEvents';
import { dockModuleOfSlug, moduleLabels } from '@/console/options/dock/modules';
import { Button } from '@/kit/controls/Button';
import { HubChips } from '@/kit/controls/HubChips';
import { EmptyState } from '@/kit/status/EmptyState';
import { formatFen } from '../../formats';
import { promptTypeLabels } from '../../plaza/cards/cardTexts';
import { detailSlots } from '../../plaza/detail/slots';
import { usePromptFavorites } from '../../plaza/favorites';
import { listFavorites } from '../../requests/browse';
import { listPurchases } from '../../requests/own';
import { formatMktTime } from '../times';
import { HubList, hubPageSize, ToPlaza, useHubPages } from './HubList';
import { RulesExplainer } from './RulesExplainer';
import { WorkRow } from './WorkRow';

/**
 * The `as const` keeps the ids as literal types, from which the type of the tab state is derived.
 */
const tabs = [
  { id: 'favorites', label: '收藏的提示词' },
  { id: 'purchased', label: '已购作品' },
] as const;

/** What the user may use of the marketplace. Using one closes the window. */
export function LibraryTabs({ onClose }: { onClose(): void }) {
  // The tab that isn't chosen is unmounted, so coming back to it starts at its first page again.
  const [tab, setTab] = useState<(typeof tabs)[number]['id']>('favorites');
  return (
    <div className="uh-library cx-column">
      <HubChips items={tabs} value={tab} onChange={id => setTab(id)} trailing="点击一行查看作品详情" />
      {tab === 'favorites' ? <FavoritesTab onUsed={onClose} /> : <PurchasesTab onUsed={onClose} />}
    </div>
  );
}

/**
 * The fields this tab reads from a favorite. Apart from the template id, loadFavorites doesn't
 * check them at run time.
 */
interface Favorite {
  id: string;
  template_id: string;
  title: string;
  type_slug?: string | null;
  unavailable?: boolean;
  unavailable_reason?: string;
}

async function loadFavorites(): Promise<Favorite[]> {
  const { items } = await listFavorites();
  // Entries that are not records or lack a string template_id are dropped here, before the total
  // and the page count are worked out, so the pager counts the rows that can be drawn.
  return items.filter((item): item is Favorite => isRecord(item) && typeof item.template_id === 'string');
}

/**
 * Defined outside the component so that the loader is given the same function on each render.
 * Favorites have an event of their own instead of marketChanges, which useHubPages listens to.
 */
const onFavoritesChange = (listener: () => void) => onWindowEvent('orvex_plaza_favorites_changed', listener);

function FavoritesTab({ onUsed }: { onUsed(): void }) {
  const { data: favorites, error, reload } = useLoader(loadFavorites, onFavoritesChange);
  const { isBusy, toggle } = usePromptFavorites();
  // Holds the page the user asked for, which may lie beyond the end; the page that is shown is
  // worked out from it below.
  const [chosenPage, setPage] = useState(1);

  // Read during the render rather than when the module loads, so a component put into the slot
  // later is found by the next render.
  const { UseButton } = detailSlots;
  // Counts as 0 while nothing is loaded, which gives page 1. With 21 favorites, page 2 holds one
  // row; once that is removed, ceil(20 / 20) = 1 brings the view back to page 1 without an effect
  // or a new request.
  const total = favorites?.length ?? 0;
  // The last one of the last page may have gone.
  const page = Math.min(chosenPage, Math.max(1, Math.ceil(total / hubPageSize)));
  const pager = { page, total, pageSize: hubPageSize, onPage: setPage };
  // The error, loading and empty notices stand above the rows rather than in their place, so
  // favorites that are still at hand stay usable when a reload fails. Page 2 is cut as slice(20,
  // 40).
  return (
    <>
      <RulesExplainer summary="仅文本提示词可收藏，恒免费直接可用；收藏后按子类分别归入中控台对应模块或提示词库">
        <b>只有文本提示词能收藏</b>，提示词<b data-tone="ok">恒免费</b>→
        收藏项全部直接可用，不存在「需购买」态。收藏后按子类<b>分别归入中控台对应模块或提示词库</b>。
      </RulesExplainer>
      {error !== undefined && (
        <EmptyState size="sm" title={errorMessage(error, '收藏加载失败')} onRetry={reload} />
      )}
      {!favorites && error === undefined && <EmptyState size="sm" title="加载中…" />}
      {favorites?.length === 0 && (
        <EmptyState icon={<FileText />} title="你还没有收藏任何提示词。" actions={<ToPlaza tab="free" />} />
      )}
      <HubPagerHeader {...pager} />
      <div className="cx-stack">
        {favorites?.slice((page - 1) * hubPageSize, page * hubPageSize).map(favorite => {
          const {
            template_id: id,
            title,
            type_slug: slug,
            unavailable,
            unavailable_reason: reason,
          } = favorite;
          // May come out empty for a type that belongs to no dock module; the row then leaves that
          // part out.
          const module = dockModuleOfSlug(slug);
          // Any reason other than 'deleted', including none at all, reads as taken down. The text
          // is used only when the favorite is unavailable; such a row loses its use button but can
          // still be removed from the favorites.
          const goneText = reason === 'deleted' ? '作品已删除' : '已下架 · 暂不可用';
          return (
            <WorkRow
              key={favorite.id}
              work={favorite}
              icon={<FileText size={18} />}
              isClosed={unavailable}
              status={
                unavailable ? { label: goneText, tone: 'err' } : { label: '免费 · 直接可用', tone: 'ok' }
              }
              actions={
                <>
                  {!unavailable && UseButton && (
                    <UseButton
                      templateId={id}
                      summary={{ title, mode: 'prompt', owned: false }}
                      label="使用"
                      onUsed={onUsed}
                    />
                  )}
                  <Button size="sm" variant="ghost" loading={isBusy(id)} onClick={() => toggle(id, true)}>
                    取消收藏
                  </Button>
                </>
              }
            >
              <span>提示词 · {promptTypeLabels[slug ?? ''] ?? '未分类'}</span>
              {module && <b>中控台 · {moduleLabels[module]}</b>}
            </WorkRow>
          );
        })}
      </div>
      <HubPager {...pager} />
    </>
  );
}

function PurchasesTab({ onUsed }: { onUsed(): void }) {
  // listPurchases is a module-level function and so stays the same between renders, as useHubPages
  // needs; an inline arrow here would make each render look like a new list.
  const list = useHubPages(listPurchases);
  const { UseButton, AddToLibraryButton } = detailSlots;
  return (
    <>
      <RulesExplainer summary="成交后解锁完整正文 + 参考附件，在其他设备上登录也能查看">
        成交后解锁完整提示词正文 + 参考附件，在其他设备上登录也能查看。
      </RulesExplainer>
      <HubList list={list} emptyText="你还没有购买任何作品。" plazaTab="auction">
        {order => {
          const { template_id: work, title, mode, cover_url: cover, order_type } = order;
          // Every order type but 'auction' is passed on as a fixed-price listing, in line with the
          // text at the end of the row.
          const listingKind = order_type === 'auction' ? 'auction' : 'fixed';
          // Both buttons depend on this. An order in another state is still listed, but with an
          // idle badge and no actions, so nothing is offered before the payment is confirmed.
          // Adding to the library also needs a known mode.
          const isPaid = order.status === 'paid';
          return (
            <WorkRow
              key={order.id}
              work={order}
              status={isPaid ? { label: '已购买', tone: 'ok' } : { label: '状态待服务端确认', tone: 'idle' }}
              actions={
                isPaid && (
                  <>
                    {UseButton && (
                      <UseButton
                        templateId={work}
                        summary={{ title, mode, owned: true, listingKind }}
                        label="使用"
                        onUsed={onUsed}
                      />
                    )}
                    {mode && AddToLibraryButton && (
                      <AddToLibraryButton
                        templateId={work}
                        summary={{
                          title: title ?? '',
                          mode,
                          coverUrl: cover ?? null,
                          paramsSummary: null,
                          listingKind,
                        }}
                      />
                    )}
                  </>
                )
              }
            >
              <span>购于 {formatMktTime(order.created_at).slice(0, 10)}</span>
              <span>· {formatFen(order.amount)}</span>
              <span>· {order_type === 'auction' ? '竞价成交' : '一口价'}</span>
            </WorkRow>
          );
        }}
      </HubList>
    </>
  );
}
