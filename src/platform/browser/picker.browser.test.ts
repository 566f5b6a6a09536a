/*
 * Tests the picker on files in memory. The click on its file input is replaced, so an answer must
 * be set up before the pick that it is for.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { openPicker } from '@/platform/browser/picker'
import { memoryFiles } from '@/platform/fake/memoryDisk'

/** Answers the next file chooser in a person's place; nothing chosen means that it was closed. */
const answerWith = (...chosen: File[]) =>
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    const transfer = new DataTransfer()
    for (const file of chosen) transfer.items.add(file)
    this.files = transfer.files
    // Told later, as by a real chooser, so the pick stays open after the click.
    setTimeout(() => this.dispatchEvent(new Event(chosen.length ? 'change' : 'cancel')))
  })
const photo = (name: string, type = 'image/jpeg') => new File([name], name, { type })

afterEach(() => vi.restoreAllMocks())

it('copies what is picked under its own name, one chooser at a time', async () => {
  vi.spyOn(navigator.userActivation, 'isActive', 'get').mockReturnValue(true)
  const files = memoryFiles()
  // 25 hours old, so past the one day after which opening a picker removes it.
  await files.write(`picked/${Date.now() - 25 * 60 * 60 * 1000}/old.jpg`, 'old')
  const picker = openPicker(files)
  await expect.poll(() => files.list('picked')).toEqual([])

  // Three are chosen with a limit of 2, so the third is dropped. `two` has no ending and gets one
  // from its type.
  answerWith(photo('one.JPG'), photo('two', 'video/mp4'), photo('three.png'))
  const picking = picker.media(2)
  await expect(picker.photo('camera')).rejects.toMatchObject({ code: 'busy' })
  const paths = await picking
  expect(paths.map((path) => path.replace(/\d{13}/, '<time>'))).toEqual([
    'picked/<time>/one.JPG',
    'picked/<time>/two.mp4',
  ])
  expect(new TextDecoder().decode(await files.read(paths[0]!))).toBe('one.JPG')

  answerWith()
  expect(await picker.photo('gallery')).toBeNull()
  // The backslash becomes `_` and the leading dots go; `_` and 59 letters make the 60 that a name
  // may have before its ending.
  answerWith(photo(`..\\${'ü'.repeat(200)}.heic`, ''))
  expect((await picker.photo('gallery'))!.split('/')[2]).toBe(`_${'ü'.repeat(59)}.heic`)
})

it('says so when the browser would ignore it', async () => {
  vi.spyOn(navigator.userActivation, 'isActive', 'get').mockReturnValue(false)
  await expect(openPicker(memoryFiles()).audio()).rejects.toMatchObject({ code: 'tap-needed' })
})
