/**
 * Runs in the page before Vue, which tells developer tools of each component that it has drawn: a new tree is a new draw. A
 * row is drawn needlessly when it was given what it had before.
 */
export function countDraws() {
  window.draws = { lists: 0, needless: 0 }
  const trees = new WeakSet()
  const given = new WeakMap()
  const emit = (_event, _app, _id, _parent, component) => {
    const tree = component?.subTree
    if (!tree || trees.has(tree)) return
    trees.add(tree)
    const { __name: name } = component.type
    if (name === 'VirtualLedgerList') draws.lists++
    if (name !== 'RecordRow') return
    const props = JSON.stringify(component.vnode.props)
    if (given.get(component) === props) draws.needless++
    given.set(component, props)
  }
  Object.assign(window, { __VUE_DEVTOOLS_GLOBAL_HOOK__: { emit } })
}
