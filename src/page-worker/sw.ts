/*
 * Connects the browser's service worker events to the page shell, which is built from the release
 * list whenever the worker starts; what pages told an earlier run is not carried over.
 */
import { createPageShell, type Release, type WindowPage, type WorkerScope } from './page-shell'

interface WorkerEvent extends Event {
  waitUntil(work: Promise<unknown>): void
  respondWith(reply: Promise<Response>): void
  request: Request
  data: unknown
  source: WindowPage | null
  ports: readonly MessagePort[]
}

/** The build writes the list of its files here. */
declare const PAGE_RELEASE: string

const shell = createPageShell(self as unknown as WorkerScope, JSON.parse(PAGE_RELEASE) as Release)

const on = (name: string, handle: (event: WorkerEvent) => void) =>
  self.addEventListener(name, handle as unknown as EventListener)

on('install', (event) => event.waitUntil(shell.install()))
on('activate', (event) => event.waitUntil(shell.activate()))
on('message', (event) => event.waitUntil(shell.hear(event.data, event.source, event.ports[0])))
// respondWith must be called while the event is still being handled, so answer decides at once and
// only its reply is a promise. Without a call, the browser fetches by itself.
on('fetch', (event) => {
  const reply = shell.answer(event.request)
  if (reply) event.respondWith(reply)
})
