/*
 * Compares the flows, the routes, the templates and the tools with one another, so that none is
 * added without its counterpart. The work is done while the module loads: catalogues are read from
 * disk, the kinds that something sells are collected, and each gap becomes a sentence in one list.
 * The test only looks at that finished list.
 */
import { readFileSync } from 'node:fs'
import { offers } from '@server/jobs/making'
import { expect, it } from 'vitest'
import type { JobKind } from '@/app/jobKind'
import { isJobRoute, isOwnRoute, jobRoutes } from '@/app/jobRoutes'
import { flowKinds, isFlow } from '@/jobs/flowKinds'
import { allTools } from '@/startup/allTools'

/**
 * Relative to the working directory, so the tests have to start in the folder that holds "public".
 */
const read = (path: string) => readFileSync(`public/${path}`, 'utf8')
/**
 * Every key left here is taken for the name of a flow, so the date must go.
 */
const { updatedAt: _, ...templates } = JSON.parse(read('packages/gui_editor/assets/flows/config.json'))
/** Items of the catalogues name the kind that sells them. */
const features = [...read('assets/rfw/motion.content.json').matchAll(/"feature": ?"(\w+)"/g)].map(([, kind]) => kind)
const sold = new Set([...Object.values(offers).map(({ sells }) => sells), ...features])

/**
 * Another kind's tool at the same address does not count.
 */
const goesTo = (kind: JobKind, address: string): boolean =>
  allTools.some((tool) => tool.kind === kind && (tool.route === address || tool.videoRoute === address))

/** What somebody forgot who added a flow, a route, or a tool that is paid for. */
const lacks = [
  ...Object.entries(flowKinds).flatMap(([flow, { sells, ...more }]) => [
    ...(goesTo(sells, '/flow/run') ? [] : [`The flow "${flow}" has no tool "${sells}" that goes to /flow/run`]),
    ...('isWordless' in more || templates[flow]?.flowTemplate.flowId === flow ? [] : [`"${flow}" has no template`]),
  ]),
  ...Object.keys(templates).flatMap((flow) => (isFlow(flow) ? [] : `Nobody makes the flow of the template "${flow}"`)),
  ...Object.keys(jobRoutes).flatMap((name) =>
    isJobRoute(name) && isOwnRoute(name) && !goesTo(jobRoutes[name].sells, name)
      ? `${name} has no tool "${jobRoutes[name].sells}" that goes there`
      : [],
  ),
  ...allTools.flatMap(({ kind, price, route, videoRoute }) =>
    price && (route || videoRoute) && !sold.has(kind) ? `The price of "${kind}" is never taken: nothing sells it` : [],
  ),
]

it('whatever can be made has a tool, its words and its price', () => {
  // Compared with an empty list, not by length, so a failure shows the sentences.
  expect(lacks).toEqual([])
})
