/**
 * Registers every workbench's kind of node. They load first, since the home packs, imports and compares projects before
 * any tool has loaded.
 */
import.meta.glob('./*/nodeKind.ts', { eager: true });
