import type { Component, InjectionKey, Ref, VNodeChild } from 'vue'

/** How an enclosing view draws code (`lang`, `code`) and tables (`tree`, the rows). */
export interface MarkdownBlocks { code?: Component; table?: Component }
export const AST_BLOCKS_KEY: InjectionKey<MarkdownBlocks> = Symbol('ast-blocks')

/** Draws the marker `[number]` of a source. Without it the markers become buttons after their text. */
export type CiteRenderer = (number: number, citation: string) => VNodeChild
export const CITE_RENDER_KEY: InjectionKey<CiteRenderer> = Symbol('cite-render')

/** What is known of the sources of the text, in the order of their markers. */
export interface Source { url: string; host: string; title: string }
export const SOURCES_KEY: InjectionKey<Ref<Source[]>> = Symbol('sources')

/** Takes a followed link away from the browser; true when it did. */
export const LINK_HANDLER_KEY: InjectionKey<(url: string) => boolean> = Symbol('link-handler')
