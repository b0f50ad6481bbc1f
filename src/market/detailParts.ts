import { detailSlots } from './plaza/detail/slots';
import { AddToLibraryButton } from './saving/AddToLibraryButton';
import { AuctionPanel } from './trade/AuctionPanel';
import { BuyPanel } from './trade/BuyPanel';
import { UseButton } from './using/UseButton';

/** Imported by every window that shows works. */
Object.assign(detailSlots, { AuctionPanel, BuyPanel, UseButton, AddToLibraryButton });
