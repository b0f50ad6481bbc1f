import { detailSlots } from './plaza/detail/slots';
import { AuctionPanel } from './trade/AuctionPanel';
import { BuyPanel } from './trade/BuyPanel';

/** Imported by every window that shows works. */
Object.assign(detailSlots, { AuctionPanel, BuyPanel });
