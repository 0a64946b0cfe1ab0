import type { Component } from 'vue'
import type { RouteRecordRaw } from 'vue-router'

/** Loads a page or window on the first visit. */
export type LazyView = () => Promise<{ default: Component }>

/**
 * What a module tells of itself in its `index.ts`, where the shell finds it: a new module changes no file of
 * another. Most windows load all of these files, so they import nothing but this one.
 */
export interface Module {
  /** They lie below `/home`, unless their path begins with a slash. */
  pages?: RouteRecordRaw[]
  /** Pages that stay as they were left, by the names that their components declare. */
  kept?: string[]
  /** Pages that any window can ask the main window to show. */
  jumps?: string[]
  navigation?: NavigationEntry[]
  /** Child windows by the names that their openers give. Case matters. */
  windows?: Record<string, LazyView>
  /**
   * Windows of which each record has its own, with the props that tell one record from another, the first
   * that is set. They never disable the main window.
   */
  perRecord?: Record<string, string[]>
  /** Runs in the main window at its start, and whenever the connection has returned. */
  catchUp?(): unknown
}

/** An entry of the main navigation. */
export interface NavigationEntry {
  /** Where it stands among its neighbours, from 1. */
  place: number
  path: string
  /** The name of its page. */
  name: string
  label: string
  /** The number of its image; an entry without one stands below "更多". */
  image?: string
}

/** A page with a view of its own; the name is what jumps and the navigation know it by. */
export const page = (
  path: string,
  name: string | undefined,
  component: LazyView,
  more: Partial<RouteRecordRaw> = {},
) => ({ path, name, component, ...more }) as RouteRecordRaw

/** Only groups paths: its children show in the view above. */
export const group = (path: string, name: string, children: RouteRecordRaw[]): RouteRecordRaw => ({
  path,
  name,
  children,
})
