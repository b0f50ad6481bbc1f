import { createDocumentStore, type DocumentStore } from './documentStore';

/** The document of the open project. It lives as long as the page, also while the canvas is not on screen. */
export const openDocument: DocumentStore = createDocumentStore();
