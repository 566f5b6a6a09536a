/*
 * Registers one set of tests that each implementation of `Files` has to pass, whatever lies
 * underneath it. Each test asks `open` for its files and then compares what the index says, what
 * the content is and which changes were announced. They work below `contract/`, except for the one
 * that covers a bundled file with its own and uncovers it again.
 */
import { expect, it } from 'vitest'
import type { FileChange, Files } from '@/platform/files'

const text = async (files: Files, path: string) => new TextDecoder().decode(await files.read(path))
/**
 * Keeps the order in which `list` answers, so the comparisons below check the sorting too.
 */
const paths = (files: Files, folder: string, deep = false) => files.list(folder, deep).map((entry) => entry.path)

/** What every implementation of `Files` does alike. `open` answers files without anything below `contract/`. */
export function filesContract(open: () => Promise<Files>): void {
  it('answers from the index as soon as a write has ended', async () => {
    const files = await open()
    const heard: FileChange[] = []
    files.changes.listen((changes) => heard.push(...changes))
    await files.write('contract/a/one.txt', 'first')
    // The slash in front names the same file, so this replaces 'first'. The size of 6 expected
    // below belongs to 'second'; 'first' has 5.
    await files.write('/contract/a/one.txt', new TextEncoder().encode('second'))
    await files.write('contract/two.bin', new Blob(['2', '2']))

    expect(files.entry('/contract/a/one.txt')).toMatchObject({ path: 'contract/a/one.txt', folder: false, size: 6 })
    // Leaves a minute of room, as only the rough time matters.
    expect(Math.abs(files.entry('contract/two.bin')!.modifiedMs - Date.now())).toBeLessThan(60_000)
    // A path that leads out of the storage is simply not there for `has`, while a write to such a
    // path is refused.
    expect([files.has('contract/a'), files.has('contract/b'), files.has('../contract')]).toEqual([true, false, false])
    expect(paths(files, 'contract')).toEqual(['contract/a', 'contract/two.bin'])
    expect(paths(files, 'contract/', true)).toEqual(['contract/a', 'contract/a/one.txt', 'contract/two.bin'])
    expect(files.list('contract/none')).toEqual([])
    expect(await text(files, '/contract/a/one.txt')).toBe('second')
    // One change for each write, in order and with trimmed paths; the folders made on the way are
    // not among them.
    expect(heard.map((change) => change.path)).toEqual(['contract/a/one.txt', 'contract/a/one.txt', 'contract/two.bin'])
  })

  it('keeps the order of writes to one path', async () => {
    const files = await open()
    // The lengths differ on purpose of the check: the first has 20,000 characters, the tenth
    // 11,000, the last 18,000. A shorter write that overtakes a longer one, or leaves its tail
    // behind, shows in the text or in the size.
    const contents = Array.from({ length: 12 }, (_, index) => String(index).repeat(20_000 - index * 1000))
    await Promise.all(contents.map((content) => files.write('contract/config.json', content)))
    expect(await text(files, 'contract/config.json')).toBe(contents.at(-1))
    expect(files.entry('contract/config.json')!.size).toBe(contents.at(-1)!.length)
  })

  it('does what it is asked for in that order, also with folders', async () => {
    const files = await open()
    // All six start without waiting for each other, yet must act in turn. The removal takes `old`
    // along, the copy finds only `new` with 'y', 'z' replaces that in `second`, and the move then
    // leaves no `second` behind.
    await Promise.all([
      files.write('contract/cache/old', 'x'),
      files.remove('contract/cache'),
      files.write('contract/cache/new', 'y'),
      files.copy('contract/cache', 'contract/second'),
      files.write('contract/second/new', 'z'),
      files.move('contract/second', 'contract/third'),
    ])
    expect(paths(files, 'contract', true)).toEqual([
      'contract/cache',
      'contract/cache/new',
      'contract/third',
      'contract/third/new',
    ])
    expect(await text(files, 'contract/third/new')).toBe('z')
  })

  it('copies, moves and removes files and whole folders', async () => {
    const files = await open()
    await files.write('contract/old/config.json', '{}')
    await files.write('contract/old/proc/1.png', 'one')
    await files.makeFolder('contract/old/empty')
    await files.write('contract/new/proc/1.png', 'replaced')

    await files.copy('contract/old', 'contract/copy')
    // The target exists already, so the two folders are merged: 'one' takes the place of
    // 'replaced'.
    await files.move('contract/old', 'contract/new')
    await files.copy('contract/new/config.json', 'contract/new/proc/copy.json')
    // A file may be moved onto another one, which is why `1.png` holds '{}' in the end.
    await files.move('contract/new/config.json', 'contract/new/proc/1.png')
    const heard: FileChange[] = []
    // Listens only from here on, so that just the removals are heard.
    files.changes.listen((changes) => heard.push(...changes))
    await files.remove('contract/copy')
    await files.remove('contract/never')

    expect(paths(files, 'contract', true)).toEqual([
      'contract/new',
      'contract/new/empty',
      'contract/new/proc',
      'contract/new/proc/1.png',
      'contract/new/proc/copy.json',
    ])
    expect(await text(files, 'contract/new/proc/1.png')).toBe('{}')
    // Removing a folder also announces the files below it, not just the folder's own path.
    expect(heard).toContainEqual({ path: 'contract/copy/proc/1.png', kind: 'removed' })
  })

  it('gives one address for a file until it changes', async () => {
    const files = await open()
    await files.write('contract/face.svg', '<svg xmlns="http://www.w3.org/2000/svg"/>')
    const url = await files.url('contract/face.svg')
    expect(await files.url('/contract/face.svg')).toBe(url)
    expect((await fetch(url)).headers.get('content-type')).toBe('image/svg+xml')
    await files.write('contract/face.svg', '<svg xmlns="http://www.w3.org/2000/svg" width="1"/>')
    const next = await files.url('contract/face.svg')
    expect(next).not.toBe(url)
    expect(await (await fetch(next)).text()).toContain('width="1"')
    // The old address has to stop working, or a holder of it would go on showing the former
    // content.
    await expect(fetch(url)).rejects.toThrow()
  })

  it('reads content that came with the app unless a file of that path was written', async () => {
    const files = await open()
    // Needs at least one bundled file below `assets`.
    const [came] = files.listBundled('assets')
    expect(files.bundled(`/${came}`)).toBe(true)
    // The index knows only what was written, so a bundled file can be read although `has` says
    // false.
    expect(files.has(came!)).toBe(false)
    const original = await files.read(came!)
    expect(original.length).toBeGreaterThan(0)
    // The start of a folder's name is not a folder.
    expect(files.listBundled('asse')).toEqual([])
    await files.write(came!, 'own')
    expect(await text(files, came!)).toBe('own')
    // Removes only the written file; the bundled one shows through again.
    await files.remove(came!)
    expect(await files.read(came!)).toEqual(original)
  })

  it('names what went wrong', async () => {
    const files = await open()
    await files.write('contract/file', 'x')
    await files.makeFolder('contract/folder')
    // Functions instead of promises, so that each call starts only when the loop has come to it.
    const failures: [() => Promise<unknown>, string][] = [
      [() => files.read('contract/none'), 'not-found'],
      [() => files.url('assets/none.png'), 'not-found'],
      [() => files.copy('contract/none', 'contract/x'), 'not-found'],
      [() => files.move('contract/none', 'contract/x'), 'not-found'],
      [() => files.read('contract/folder'), 'invalid-argument'],
      [() => files.write('contract/folder', 'x'), 'invalid-argument'],
      [() => files.write('contract/file/below', 'x'), 'invalid-argument'],
      [() => files.makeFolder('contract/file'), 'invalid-argument'],
      [() => files.move('contract/folder', 'contract/folder/in/itself'), 'invalid-argument'],
      [() => files.write('contract/../outside', 'x'), 'invalid-argument'],
      [() => files.remove('/'), 'invalid-argument'],
    ]
    for (const [call, code] of failures) await expect(call()).rejects.toMatchObject({ code })
    // None of the failed calls may leave a trace, such as a `contract/x` without content.
    expect(paths(files, 'contract', true)).toEqual(['contract/file', 'contract/folder'])
  })
}
