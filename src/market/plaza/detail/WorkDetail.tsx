/*
 * Shows one work beside its list: preview, label, price panel, actions, description, prompt and
 * outcomes. The outer component owns the loading and chooses between spinner, error and content;
 * the inner one is mounted only once there is a detail. What the viewer is offered follows from
 * the listing shape, and the buttons and panels themselves come from `detailSlots`, so each is
 * checked before it is rendered. A refresh replaces the detail in place, while a reload empties
 * the state first and so unmounts the inner view along with its local state.
 */
import { ArrowLeft, Star } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { usePopoverStack } from '@/kit/overlays/overlayStack';
import { Banner } from '@/kit/status/Banner';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { topicLimits, useMktClientConfig } from '../../clientConfig';
import { modeLabels } from '../../formats';
import { useMktPaymentHost } from '../../payment/useMktPaymentHost';
import type { MktOutcome, MktWorkDetail } from '../../records';
import { auctionPhase } from '../../rules/auctionPhase';
import { useServerNow } from '../../serverSeconds';
import { bylineOf } from '../cards/cardTexts';
import { usePromptFavorites } from '../favorites';
import styles from './detail.module.css';
import { GatedPromptBody } from './GatedPromptBody';
import { ListingShapeBadge } from './ListingShapeBadge';
import { OutcomeStrip } from './OutcomeStrip';
import { detailSlots, listingShapeOf } from './slots';
import { TopicText } from './TopicText';
import { useWorkDetail } from './useWorkDetail';
import { WorkPreview } from './WorkPreview';
import { WorkViewer } from './WorkViewer';

export interface WorkDetailProps {
  /**
   * Read at mount, like `prefetchFull`, because `useWorkDetail` creates its loader once. To show
   * another work the caller has to change the component's `key`.
   */
  templateId: string;
  prefetchFull?: boolean;
  onBack(): void;
  /** The work went onto a canvas. */
  onUsed(): void;
  /** Shows the works of a topic, by its id as text. */
  onTagClick?(id: string): void;
}

/** One work with all that its viewer may do with it. */
export function WorkDetail(props: WorkDetailProps) {
  const { templateId, prefetchFull, onBack } = props;
  const work = useWorkDetail(templateId, { prefetchFull });
  // Rendered beside the content rather than inside it, so the node keeps its place when a reload
  // unmounts `WorkView`.
  const { paymentNode } = useMktPaymentHost({ sub: true });
  // Escape leads back to the list before it closes the plaza.
  usePopoverStack(true, onBack);
  // The spinner needs an empty detail, so a refresh doesn't bring it back. NOT_FOUND gets no
  // `onRetry`; every other error may be tried again with a full reload.
  return (
    <div className={styles.detail}>
      <header className={styles.bar}>
        <Button variant="ghost" size="sm" iconLeft={<ArrowLeft />} onClick={onBack}>
          返回
        </Button>
      </header>
      {work.isLoading && !work.detail && (
        <div className={styles.state}>
          <Spinner size={24} />
        </div>
      )}
      {work.error && (
        <EmptyState
          className={styles.state}
          title={work.error}
          onRetry={work.errorCode === 'NOT_FOUND' ? undefined : work.reload}
        />
      )}
      {work.detail && <WorkView {...props} work={work} detail={work.detail} />}
      {paymentNode}
    </div>
  );
}

/**
 * `detail` is the same object as `work.detail`, with null already ruled out by the caller.
 */
interface WorkViewProps extends WorkDetailProps {
  work: ReturnType<typeof useWorkDetail>;
  detail: MktWorkDetail;
}

function WorkView({ work, detail, onUsed, onTagClick }: WorkViewProps) {
  const favorites = usePromptFavorites();
  const isFavorite = favorites.isOn(detail);
  const config = useMktClientConfig();
  // What is open in the large viewer, or undefined for nothing. Three fields are enough, so it can
  // hold the work itself as well as one of its outcomes.
  const [viewed, setViewed] = useState<Pick<MktOutcome, 'mode' | 'preview_url' | 'poster_url'>>();
  // A paid work that the viewer may access becomes "owned" here, so an auction he has access to
  // shows no auction panel.
  const shape = listingShapeOf(detail);
  const { auction, outcomes } = detail;
  const now = useServerNow(auction?.status === 'open');
  // True when the record still says open but the clock says otherwise. If `ends_at` passes while
  // the page is showing, this turns from false to true and the effect below refreshes once. A
  // record that then comes back closed turns it false again; one that is still open leaves it true
  // and causes no second request.
  const hasEnded = auction?.status === 'open' && auctionPhase(auction, now) !== 'running';
  // Lets the effect call the current `refresh` without naming it as a dependency, so that only a
  // change of `hasEnded` runs it.
  const refresh = useEffectEvent(work.refresh);
  // Whatever the end has brought, the marketplace knows it.
  useEffect(() => {
    if (hasEnded) void refresh();
  }, [hasEnded]);

  const { BuyPanel, AuctionPanel, UseButton, AddToLibraryButton } = detailSlots;
  // Undefined for free and owned works, and also when no component fills the slot.
  const Panel = shape === 'fixed' ? BuyPanel : shape === 'auction' ? AuctionPanel : undefined;
  const mayUse = shape === 'free' || shape === 'owned';
  const { id, title, mode, listing_kind: listingKind } = detail;
  // Rows without a value are dropped, so a work with no model name shows no empty line for it.
  const facts = [
    ['类型', modeLabels[mode]],
    ['模型', detail.model_group_name],
    ['参数', detail.params_summary],
  ].filter(([, value]) => value);

  // A refresh error goes to the panel if there is one, and only otherwise into a banner here, so
  // this view doesn't add a second message. The prompt text comes from the detail first and from
  // the separately fetched content when the detail has none.
  return (
    <div className={styles.columns}>
      <div className={styles.stage}>
        <div className={styles.preview}>
          <WorkPreview
            detail={detail}
            onView={() => setViewed({ ...detail, preview_url: detail.preview_url || detail.cover_url })}
          />
        </div>
      </div>
      <aside className={styles.side}>
        <div>
          <ListingShapeBadge shape={shape} auction={auction} now={now} />
          <h2>{title}</h2>
          <p className="cx-note">{bylineOf(detail)}</p>
        </div>
        {work.refreshError && !Panel && <Banner variant="err">{work.refreshError}</Banner>}
        {Panel && <Panel detail={detail} refresh={work.refresh} refreshError={work.refreshError} />}
        <div className={`cx-wrap ${styles.actions}`}>
          {mayUse && UseButton && (
            <UseButton
              templateId={id}
              summary={{ title, mode, owned: shape === 'owned', listingKind }}
              label={shape === 'free' ? '直接使用（免费）' : '使用 · 填入画布'}
              onUsed={onUsed}
            />
          )}
          {mayUse && AddToLibraryButton && (
            <AddToLibraryButton
              templateId={id}
              summary={{
                title,
                mode,
                listingKind,
                coverUrl: detail.poster_url ?? detail.cover_url ?? null,
                paramsSummary: detail.params_summary ?? null,
              }}
            />
          )}
          {mode === 'prompt' && (
            <Button
              variant="secondary"
              iconLeft={<Star fill={isFavorite ? 'currentColor' : 'none'} />}
              disabled={favorites.isBusy(id)}
              onClick={() => favorites.toggle(id, isFavorite)}
            >
              {isFavorite ? '取消收藏' : '收藏'}
            </Button>
          )}
        </div>
        {detail.intro && (
          <section>
            <h3>作品介绍</h3>
            <TopicText
              text={detail.intro}
              tags={detail.tags}
              limits={topicLimits(config)}
              onTagClick={onTagClick}
            />
          </section>
        )}
        <section>
          <h3>提示词</h3>
          <GatedPromptBody
            promptText={detail.prompt_text || work.full?.promptText}
            shape={shape}
            full={work.full}
            fullError={work.fullError}
            retryFull={work.retryFull}
            selfPreview={detail.viewer_is_author}
          />
        </section>
        <dl className={styles.facts}>
          {facts.map(([name, value]) => (
            <div key={name}>
              <dt>{name}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
        <OutcomeStrip
          templateId={id}
          outcomes={outcomes?.items ?? []}
          total={outcomes?.total}
          onView={setViewed}
        />
      </aside>
      {viewed && <WorkViewer {...viewed} onClose={() => setViewed(undefined)} />}
    </div>
  );
}
