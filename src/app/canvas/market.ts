import { startMarket } from '@/market/start';

// Before the console starts: its panels offer what the marketplace adds to them.
startMarket();
