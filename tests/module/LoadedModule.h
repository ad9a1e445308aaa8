// The module as a host loads it, with a view of its inner names, which the file keeps in its symbol table.
#pragma once

#include <dlfcn.h>
#include <elf.h>
#include <gtest/gtest.h>
#include <link.h>

#include <fstream>
#include <iterator>
#include <map>
#include <stdexcept>
#include <string>

class LoadedModule {
 public:
  LoadedModule() : m_module(dlopen(MODULE_FILE, RTLD_NOW | RTLD_LOCAL)) {
    EXPECT_TRUE(m_module) << dlerror();
  }
  ~LoadedModule() { dlclose(m_module); }

  static bool IsLoaded() {
    void* module = dlopen(MODULE_FILE, RTLD_NOLOAD | RTLD_LAZY);
    if (module) dlclose(module);
    return module;
  }

  // By its name as the linker knows it.
  template <class T>
  T* Find(const char* name) const {
    static const auto symbols = ReadSymbols(SHT_SYMTAB);
    auto found = symbols.find(name);
    if (found == symbols.end()) throw std::runtime_error(name);
    return reinterpret_cast<T*>(static_cast<link_map*>(m_module)->l_addr + found->second);
  }

  // What the file has of its own: all (SHT_SYMTAB), or what others see (SHT_DYNSYM).
  static std::map<std::string, uintptr_t> ReadSymbols(Elf64_Word kind) {
    std::ifstream stream(MODULE_FILE, std::ios::binary);
    const std::string file{std::istreambuf_iterator<char>(stream), {}};
    auto* header = reinterpret_cast<const Elf64_Ehdr*>(file.data());
    auto* sections = reinterpret_cast<const Elf64_Shdr*>(file.data() + header->e_shoff);
    std::map<std::string, uintptr_t> symbols;
    for (int i = 0; i < header->e_shnum; ++i) {
      if (sections[i].sh_type != kind) continue;
      const char* names = file.data() + sections[sections[i].sh_link].sh_offset;
      auto* symbol = reinterpret_cast<const Elf64_Sym*>(file.data() + sections[i].sh_offset);
      auto* end = symbol + sections[i].sh_size / sizeof(Elf64_Sym);
      for (; symbol < end; ++symbol)
        if (symbol->st_shndx != SHN_UNDEF) symbols[names + symbol->st_name] = symbol->st_value;
    }
    return symbols;
  }

 private:
  void* m_module;
};
