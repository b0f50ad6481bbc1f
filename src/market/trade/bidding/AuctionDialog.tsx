import type { ComponentType } from 'react';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import type { MktAuctionDetail } from '../../records';
import { type AuctionPhase, auctionPhase } from '../../rules/auctionPhase';
import { useServerNow } from '../../serverSeconds';
import styles from '../trade.module.css';
import { useAuctionSession } from '../useAuctionSession';
import { AuctionSummary } from './AuctionSummary';

/** An auction as it was read last, at this moment. */
export interface ShownAuction {
  auction: MktAuctionDetail;
  phase: AuctionPhase;
  /** By the marketplace's clock. */
  now: number;
  refresh(): Promise<void>;
  /** Why nobody knows how it stands now. */
  refreshError: string | null;
}

interface AuctionDialogProps {
  auctionId: string;
  title: string;
  width: number;
  /** What its viewer can do in it. */
  content: ComponentType<ShownAuction>;
  onClose(): void;
}

/** Shows how an auction stands, and below that what there is to do. */
export function AuctionDialog({ auctionId, title, width, content, onClose }: AuctionDialogProps) {
  const { auction, isLoading, error, reload, ...session } = useAuctionSession(auctionId);
  return (
    <Modal open sub onClose={onClose} title={title} width={width}>
      {isLoading && !auction && (
        <div className={styles.state}>
          <Spinner size={24} />
        </div>
      )}
      {error && <EmptyState title={error} onRetry={reload} />}
      {auction && <OpenedAuction {...session} auction={auction} content={content} />}
    </Modal>
  );
}

function OpenedAuction({
  content: Content,
  ...session
}: Omit<ShownAuction, 'phase' | 'now'> & Pick<AuctionDialogProps, 'content'>) {
  const now = useServerNow();
  const shown = { ...session, now, phase: auctionPhase(session.auction, now) };
  return (
    <div className="cx-column">
      <AuctionSummary {...shown} />
      <Content {...shown} />
    </div>
  );
}
