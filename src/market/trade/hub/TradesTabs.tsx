/*
 * Switches between three lists and holds the dialog that two of them open. A list asks for it
 * through a callback with an auction's id, and the dialog is rendered beside the lists, so it
 * doesn't depend on which one is shown. Lists that aren't chosen are unmounted, which also ends
 * the repeated reading of the seller's auctions.
 */
import { useState } from 'react';
import { HubChips } from '@/kit/controls/HubChips';
import { AwardDialog } from '../bidding/AwardDialog';
import { BidDialog } from '../bidding/BidDialog';
import { HoldingsTab } from './HoldingsTab';
import { MyBidsTab } from './MyBidsTab';
import { SellerAuctionsTab } from './SellerAuctionsTab';

const tabs = [
  { id: 'seller', label: '我卖的' },
  { id: 'buyer', label: '我出价的' },
  { id: 'distribution', label: '买断与转卖' },
] as const;

/** The user's auctions, bids, and the works that may be sold again. */
export function TradesTabs() {
  const [tab, setTab] = useState<(typeof tabs)[number]['id']>('seller');
  // One value serves both kinds, so a bid and an award dialog can't be open together.
  const [dialog, setDialog] = useState<{ kind: 'bid' | 'award'; auctionId: string }>();
  const close = () => setDialog(undefined);
  return (
    <>
      <HubChips items={tabs} value={tab} onChange={id => setTab(id)} trailing="点击一行查看作品详情" />
      {tab === 'seller' && (
        <SellerAuctionsTab onOpenAward={auctionId => setDialog({ kind: 'award', auctionId })} />
      )}
      {tab === 'buyer' && (
        <MyBidsTab
          onOpenBid={auctionId => setDialog({ kind: 'bid', auctionId })}
          onGoDistribution={() => setTab('distribution')}
        />
      )}
      {tab === 'distribution' && <HoldingsTab />}
      {dialog?.kind === 'award' && <AwardDialog auctionId={dialog.auctionId} onClose={close} />}
      {dialog?.kind === 'bid' && <BidDialog auctionId={dialog.auctionId} onClose={close} />}
    </>
  );
}
