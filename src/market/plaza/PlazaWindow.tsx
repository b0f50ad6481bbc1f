import { useCallback, useEffect, useState } from 'react';
import type { PlazaRequest, PlazaTab } from '@/console/events';
import { Tabs } from '@/kit/controls/Tabs';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { useFeature } from '@/platform/features/FeatureConfigProvider';
import { currentProject } from '@/projects/open/openProject';
import { workUsed } from '../using/workUsed';
import '../detailParts';
import { openTarget } from '../recipes/placeTemplate';
import type { PlazaStyleItem } from '../requests/styles';
import { fetchAuction } from '../requests/trade';
import { TargetDialog } from '../using/TargetDialog';
import { AuctionHall } from './auctions/AuctionHall';
import { PlazaBrowse } from './browse/PlazaBrowse';
import { WorkDetail } from './detail/WorkDetail';
import { createStyleInserter } from './insertStyle';
import { filterPlaza } from './preferences';
import { StylePlaza } from './styles/StylePlaza';
import styles from './window.module.css';

const tabs: readonly { value: PlazaTab; label: string }[] = [
  { value: 'free', label: '免费分享' },
  { value: 'fixed', label: '一口价' },
  { value: 'auction', label: '竞价大厅' },
  { value: 'style', label: '风格广场' },
];

const insertStyle = createStyleInserter();

interface PlazaWindowProps {
  open: boolean;
  sub: boolean;
  request?: PlazaRequest;
  onClose(): void;
}

/** The creation plaza. A work that is opened covers its list, which keeps its place. */
export function PlazaWindow({ open, sub, request, onClose }: PlazaWindowProps) {
  const [tab, setTab] = useState<PlazaTab>(request?.tab ?? 'free');
  const [work, setWork] = useState<string>();
  // A tab that was seen stays, with its list.
  const [seen, setSeen] = useState<readonly PlazaTab[]>([tab]);
  if (!seen.includes(tab)) setSeen([...seen, tab]);
  // On the home it needs a project first.
  const [waitingStyle, setWaitingStyle] = useState<PlazaStyleItem>();
  const hasStyles = useFeature('style.plaza.enabled');

  useEffect(() => {
    if (request?.tab) setTab(request.tab);
    setWork(request?.work);
    if (!request?.auction) return;
    let isLatest = true;
    fetchAuction(request.auction).then(
      ({ template_id }) => isLatest && setWork(template_id),
      error => isLatest && toast.failure('本场竞价暂时无法查看', error),
    );
    return () => {
      isLatest = false;
    };
  }, [request]);

  const takeStyle = useCallback((style: PlazaStyleItem) => {
    if (currentProject()) void insertStyle(style);
    else setWaitingStyle(style);
  }, []);
  const openWork = useCallback((id: string) => setWork(id), []);
  function showTopic(tagId: string) {
    const board = tab === 'style' ? 'free' : tab;
    filterPlaza(board, { tagId, kw: '' });
    setTab(board);
    setWork(undefined);
  }
  const view = (value: PlazaTab) => ({ active: value === tab && !work, onOpenDetail: openWork });
  return (
    <Modal
      open={open}
      sub={sub}
      onClose={onClose}
      classNames={{ panel: styles.window, head: styles.head, body: styles.body }}
      title={
        <span className={styles.title}>
          创作广场
          <Tabs
            value={tab}
            tabs={tabs.filter(({ value }) => value !== 'style' || hasStyles)}
            onChange={next => {
              setTab(next);
              setWork(undefined);
            }}
          />
        </span>
      }
    >
      {seen.includes('free') && <PlazaBrowse board="free" {...view('free')} />}
      {seen.includes('fixed') && <PlazaBrowse board="fixed" {...view('fixed')} />}
      {seen.includes('auction') && <AuctionHall {...view('auction')} />}
      {seen.includes('style') && <StylePlaza active={tab === 'style' && !work} onUse={takeStyle} />}
      {work && (
        <WorkDetail
          key={work}
          templateId={work}
          prefetchFull={tab === 'free'}
          onBack={() => setWork(undefined)}
          onUsed={() => {
            onClose();
            workUsed.call();
          }}
          onTagClick={showTopic}
        />
      )}
      {waitingStyle && (
        <TargetDialog
          subtitle={`将把风格「${waitingStyle.name}」填进所选画布`}
          onCancel={() => setWaitingStyle(undefined)}
          onPick={async target => {
            await openTarget(target);
            await insertStyle(waitingStyle);
            onClose();
          }}
        />
      )}
    </Modal>
  );
}
