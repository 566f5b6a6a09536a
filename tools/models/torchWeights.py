# Takes the weights out of a file that PyTorch wrote, without PyTorch: one line that lists them, then all their numbers.
import json
import pickle
import sys
from collections import OrderedDict


class Reader(pickle.Unpickler):
    """Builds nothing but lists of weights, whatever else a file names."""

    def find_class(self, module, name):
        if (module, name) == ('collections', 'OrderedDict'):
            return OrderedDict
        if name == '_rebuild_tensor_v2':
            return lambda storage, offset, shape, steps, *_: (storage, offset, shape, steps)
        if module == 'torch' and name.endswith('Storage'):
            return name
        raise pickle.UnpicklingError(f'{module}.{name} is no weight')

    def persistent_load(self, saved):
        return saved[1], saved[2]


source, target = sys.argv[1:]
sizes = {'FloatStorage': 4, 'LongStorage': 8}
with open(source, 'rb') as file:
    # A number that marks the format, its version, and the machine that wrote it.
    for _ in range(3):
        Reader(file).load()
    tensors = Reader(file).load()
    kinds = {key: kind for (kind, key), *_ in tensors.values()}
    storages = {}
    for key in Reader(file).load():
        length = int.from_bytes(file.read(8), 'little')
        storages[key] = file.read(length * sizes[kinds[key]])

parts, numbers = [], []
for name, ((kind, key), offset, shape, steps) in tensors.items():
    if kind != 'FloatStorage':
        continue
    length = 1
    for side in shape:
        length *= side
    parts.append([name, shape, steps])
    numbers.append(storages[key][offset * 4 : (offset + length) * 4])
with open(target, 'wb') as file:
    file.write(json.dumps(parts).encode() + b'\n' + b''.join(numbers))
