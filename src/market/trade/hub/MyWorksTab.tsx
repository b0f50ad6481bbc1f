/*
 * Lists the works the user has handed in and offers the actions that each state allows. Kind and
 * filter shape the loader, so changing either starts a new list at its first page. A work's state
 * is derived by getSubmissionStatus from the work and the server-based clock, and buttons, badges
 * and failure notices all go by its key. Direct actions run through act, which sends the request
 * and then announces a market change; awarding and resubmitting open dialogs instead.
 */
import { useCallback, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { HubChips } from '@/kit/controls/HubChips';
import { Tabs } from '@/kit/controls/Tabs';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Banner } from '@/kit/status/Banner';
import { useOpenProject } from '@/projects/open/openProject';
import { marketChanges } from '../../changes';
import { formatFen, modeLabels } from '../../formats';
import type { MktWork } from '../../records';
import { deleteWork, listOwnWorks, publishWork, relistWork, unlistWork } from '../../requests/own';
import type { PageQuery } from '../../requests/query';
import { getSubmissionStatus } from '../../rules/status';
import { useServerNow } from '../../serverSeconds';
import { AwardDialog } from '../bidding/AwardDialog';
import { formatMktTime } from '../times';
import { HubList, useHubPages } from './HubList';
import styles from './hub.module.css';
import { ResubmitDialog } from './ResubmitDialog';
import { RulesExplainer } from './RulesExplainer';
import { WorkRow } from './WorkRow';

type Kind = 'free' | 'auction';
type Filter = 'all' | 'pending' | 'approved' | 'bidding' | 'rejected' | 'taken_down';

const kinds = [
  { id: 'free', label: '免费分享' },
  { id: 'auction', label: '交易作品' },
] as const;

/**
 * An entry with `only` is shown for that kind alone; the others serve both.
 */
const filters: { value: Filter; label: string; only?: Kind }[] = [
  { value: 'all', label: '全部' },
  { value: 'pending', label: '审核中' },
  { value: 'approved', label: '已通过' },
  { value: 'bidding', label: '竞价中', only: 'auction' },
  { value: 'rejected', label: '未通过' },
  { value: 'taken_down', label: '已下架' },
];

const emptyTexts = { free: '你还没有免费分享的作品。', auction: '你还没有上传任何交易类作品。' };
const waysIn = { free: '分享到广场（免费）', auction: '上传到广场（出售）' };
const listingLabels = { free: '免费分享', fixed: '一口价', auction: '竞价' };

/**
 * Depends on the time as well as the work, so a work can leave this filter without being read
 * again.
 */
const isBidding = (work: MktWork, now: number) => getSubmissionStatus(work, now).key === 'bidding';

/** The works that the user has handed in, with what each state allows. */
export function MyWorksTab({ onClose }: { onClose(): void }) {
  const isCanvasOpen = useOpenProject(state => state.project !== null);
  const [kind, setKind] = useState<Kind>('free');
  const [filter, setFilter] = useState<Filter>('all');
  // One id for the whole list: while it is set, the buttons of every row are disabled, and the row
  // it names shows the spinner.
  const [actingId, setActingId] = useState<string>();
  // The state is the one the work had when the action was sent. It is compared with the current
  // one to decide whether the text still applies.
  const [failed, setFailed] = useState<{ id: string; state: string; text: string }>();
  const [awarded, setAwarded] = useState<string>();
  const [resubmitted, setResubmitted] = useState<MktWork>();
  const now = useServerNow();
  // The callback must change with kind and filter and with nothing else. 'approved' and 'bidding'
  // send the same status, yet moving between them makes a new loader and so returns to page 1.
  const list = useHubPages(
    useCallback(
      (range: PageQuery) =>
        // The marketplace doesn't tell the running ones from the other approved ones.
        listOwnWorks({ kind, status: filter === 'bidding' ? 'approved' : filter, ...range }),
      [kind, filter],
    ),
  );
  // Is false for the other filters, which makes the next line take the page as it came.
  const narrowed = filter === 'bidding' && list.data;
  // Filtering keeps the same work objects, which the row callback relies on when it looks a work
  // up by identity.
  const items = narrowed ? narrowed.items.filter(work => isBidding(work, now)) : list.data?.items;

  // Once the work has moved on, or gone, only the answer was lost: there is no failure to show.
  const failure = list.data?.items.some(
    work => work.id === failed?.id && getSubmissionStatus(work, now).key === failed.state,
  )
    ? failed?.text
    : undefined;

  // Free works have no bidding tab, so that filter would stay in force with no tab selected. Other
  // filters are kept across the change.
  function chooseKind(next: Kind) {
    setKind(next);
    if (next === 'free' && filter === 'bidding') setFilter('all');
  }

  /** The list is read again either way: a lost answer may have been a success. */
  async function act(work: MktWork, send: (id: string) => Promise<unknown>, failureText: string) {
    // Set before the request goes out, so a second click can't send the action again in the
    // meantime.
    setActingId(work.id);
    setFailed(undefined);
    // Taken before sending. If unlisting succeeds but its answer is lost, the list comes back with
    // 'free_unlisted' where this holds 'free_listed', and the error is not shown.
    const state = getSubmissionStatus(work, now).key;
    // The rejection is handled here so that the steps below run after a failure too; otherwise the
    // list would not be read again and the buttons would stay disabled.
    await send(work.id).catch(error =>
      setFailed({ id: work.id, state, text: errorMessage(error, failureText) }),
    );
    // Reaches this list through marketChanges.add in useHubPages, along with other lists that use
    // it.
    marketChanges.call();
    setActingId(undefined);
  }
  // Nothing is marked as acting while the question is open, so answering no leaves no state to
  // undo.
  async function unlist(work: MktWork) {
    const isSure = await confirmDialog({
      title: '撤下这条免费分享？',
      message: '撤下后从免费板块消失；已产生的血缘展示与返佣不受影响。',
      confirmLabel: '撤下',
    });
    if (isSure) await act(work, unlistWork, '撤下失败，请重试');
  }
  // Asks first because a deletion can't be taken back; the message points to resubmitting for
  // those who only want to change the work.
  async function remove(work: MktWork) {
    const isSure = await confirmDialog({
      title: `删除「${work.title}」？`,
      message: '删除后该作品从「我的作品」消失，且不可恢复。如果只是想改了再投，请用「重新上传」。',
      confirmLabel: '删除',
    });
    if (isSure) await act(work, deleteWork, '删除失败，请重试');
  }

  // A work has a single key and no key appears in two of the groups below, so at most one group of
  // buttons is drawn. A key that isn't named, such as one for a work under review, gives none.
  function actionsOf(work: MktWork) {
    const { key } = getSubmissionStatus(work, now);
    // Shared by all the buttons of a row. They stay disabled while the list loads as well, since
    // the row may still show the state from before the last action.
    const state = {
      size: 'sm',
      disabled: actingId !== undefined || list.loading,
      loading: actingId === work.id,
    } as const;
    // Taken out so that the check below also narrows it for the click handler. The dialog needs
    // the auction's id, not the work's. A transferred work can be neither published nor
    // resubmitted, though it can still be deleted after a refusal.
    const { auction } = work;
    return (
      <>
        {key === 'approved_unpublished' && !work.ownership_transferred && (
          <Button {...state} onClick={() => act(work, publishWork, '发布失败，请重试')}>
            发布并开竞价
          </Button>
        )}
        {auction && (key === 'deciding' || key === 'bidding') && (
          <Button
            {...state}
            variant={key === 'deciding' ? 'primary' : 'secondary'}
            onClick={() => setAwarded(auction.id)}
          >
            {key === 'deciding' ? '去择一成交' : `查看出价（${auction.bid_count}）`}
          </Button>
        )}
        {key === 'free_listed' && (
          <Button {...state} variant="ghost" onClick={() => unlist(work)}>
            撤下
          </Button>
        )}
        {key === 'free_unlisted' && (
          <Button {...state} onClick={() => act(work, relistWork, '重新上架失败，请重试')}>
            重新上架
          </Button>
        )}
        {(key === 'rejected' || key === 'taken_down') && (
          <>
            {!work.ownership_transferred && (
              <Button {...state} onClick={() => setResubmitted(work)}>
                重新上传
              </Button>
            )}
            <Button {...state} variant="ghost" onClick={() => remove(work)}>
              删除
            </Button>
          </>
        )}
      </>
    );
  }

  // Counts what the server matched. Under the bidding filter that is all approved works, which is
  // why the list is given a different unit there.
  const total = list.data?.total ?? 0;
  // The two explainers have different keys because React would otherwise keep one instance across
  // a change of kind, along with any state inside it.
  return (
    <>
      <HubChips items={kinds} value={kind} onChange={chooseKind} trailing={`${total} WORKS`} />
      <Tabs value={filter} tabs={filters.filter(({ only }) => !only || only === kind)} onChange={setFilter} />
      {kind === 'free' ? (
        <RulesExplainer
          key="free"
          summary="免费分享过审即可用；不可挂售/竞价，他人使用可得额度返佣（非现金）"
        >
          免费分享同样需审核，过审进免费板块、正文直接可用；<b>不可挂售、不进竞价</b>
          ，可随时撤下。他人使用时你获得平台补贴的<b>额度</b>返佣（非现金）。
          <br />
          已撤下的作品可在本页<b>重新上架</b>回免费板块；若要改为<b>出售 / 竞价</b>
          ，请回画布找到该节点右键<b>「上传到广场（出售）」</b>重新提交（会重新过一次审核）。
        </RulesExplainer>
      ) : (
        <RulesExplainer key="auction" summary="交易类作品过审后由你发布开竞价；成交收益在「我的收益」查看">
          交易类作品过审后<b>由你手动发布</b>才开竞价（系统永不代你发布）；竞价结束进 24 小时择一窗口，
          成交只有一条路径 —— <b>卖家手动择一</b>。收益明细在<b>「我的收益」</b>。
        </RulesExplainer>
      )}
      {filter === 'bidding' && (
        <p className={styles.aside}>「竞价中」在「已通过」范围内按页细分：翻页可看其余页里竞价中的作品。</p>
      )}
      {failure && (
        <Banner variant="err" onClose={() => setFailed(undefined)}>
          {failure}
        </Banner>
      )}
      <HubList
        list={list}
        unit={filter === 'bidding' ? '条已通过' : '条'}
        emptyText={filter === 'all' ? emptyTexts[kind] : '当前筛选下没有作品。'}
        emptyHint={filter === 'all' ? `在画布上右键点击节点，选「${waysIn[kind]}」。` : undefined}
        emptyAction={
          filter === 'all' && (
            <Button variant="secondary" onClick={onClose}>
              {isCanvasOpen ? '去画布' : '去选项目'}
            </Button>
          )
        }
      >
        {work => {
          // Works that aren't bidding are skipped here instead of being taken out of the list, so
          // HubList keeps paging over the approved ones. If 3 of 20 are bidding, 3 rows appear and
          // the pager still counts all approved works. If none are, the note below the list says
          // so; HubList's own empty text appears when the page itself has no works.
          if (items && !items.includes(work)) return null;
          const status = getSubmissionStatus(work, now);
          // Undefined without an auction and possibly null with one; the loose comparison below
          // shows a dash for both, but would still format a 0.
          const highest = work.auction?.highest_price;
          // The reason is tied to these two states, so one left over on a work in another state is
          // not shown.
          const isRefused = status.key === 'rejected' || status.key === 'taken_down';
          return (
            <WorkRow
              key={work.id}
              work={{ ...work, template_id: work.id }}
              status={status}
              urgent={status.key === 'deciding'}
              actions={actionsOf(work)}
            >
              <span>{modeLabels[work.mode]}</span>
              <span>· {listingLabels[work.listing_kind]}</span>
              {work.model_group_name && <span>· {work.model_group_name}</span>}
              <span>· 提交 {formatMktTime(work.created_at).slice(0, 10)}</span>
              {status.key === 'bidding' && (
                <span>
                  · 当前最高 <b>{highest == null ? '—' : formatFen(highest)}</b>
                </span>
              )}
              {isRefused && work.reject_reason && (
                <span className={styles.reason}>
                  {work.reject_reason} {formatMktTime(work.reviewed_at)}
                </span>
              )}
            </WorkRow>
          );
        }}
      </HubList>
      {items?.length === 0 && total > 0 && (
        <p className={styles.aside}>本页没有竞价中的作品 —— 翻到其余页看看。</p>
      )}
      {awarded && <AwardDialog auctionId={awarded} onClose={() => setAwarded(undefined)} />}
      {resubmitted && (
        <ResubmitDialog templateId={resubmitted.id} onClose={() => setResubmitted(undefined)} />
      )}
    </>
  );
}
